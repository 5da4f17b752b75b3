/**
 * Shrinks one picture per message away from the page: it is decoded at its final size, drawn on a
 * canvas and encoded, and a single answer goes back.
 */
export type CopyTask = {
  picture: Blob | ImageBitmap
  width: number
  height: number
  type: 'image/webp' | 'image/jpeg' | 'image/png'
  quality?: number
}

/** Null for what can't be read */
export type CopyAnswer = Blob | Error | null

addEventListener('message', async ({ data: task }: MessageEvent<CopyTask>) => {
  const { picture, width: resizeWidth, height: resizeHeight } = task
  const size = { resizeWidth, resizeHeight, resizeQuality: 'medium' } as const
  const small = await createImageBitmap(picture, size).catch(() => null)
  // A failed encoding travels as a value, so that the page hears of it at once and can throw it
  // there.
  const answer: CopyAnswer = small && (await encode(small, task).catch((error: Error) => error))
  postMessage(answer)
})

async function encode(picture: ImageBitmap, { width, height, type, quality }: CopyTask) {
  const canvas = new OffscreenCanvas(width, height)
  const context = canvas.getContext('2d', { alpha: type !== 'image/jpeg' })
  if (!context) throw new Error('Image preparation unavailable')
  if (type === 'image/jpeg') {
    // JPEG has no transparency; without this ground, clear areas would turn black.
    context.fillStyle = 'white'
    context.fillRect(0, 0, width, height)
  }
  context.drawImage(picture, 0, 0)
  picture.close()
  return canvas.convertToBlob({ type, quality })
}
