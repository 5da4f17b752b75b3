import type { LocalAttachment } from './uploads/local-attachment.ts'

/** A copy of a photo that is small enough to send ahead. */
export type PreparedPhoto = { blob: Blob; mimeType: string }

type Photo = Pick<LocalAttachment, 'name' | 'mimeType' | 'blob' | 'file'>

const mostPixels = 50_000_000
const mostBytes = 2 * 1024 * 1024
const longestSides = [2048, 1024]
const commonFormats = ['image/jpeg', 'image/png', 'image/webp']

/** Decoded photos are the largest things in memory: there is one at a time. */
let decoding: Promise<unknown> = Promise.resolve()

export function isPhotoAttachment({ name, mimeType }: Pick<Photo, 'name' | 'mimeType'>) {
  return mimeType.startsWith('image/') || /\.(png|jpe?g|webp|heic|heif)$/i.test(name)
}

/** Makes the copy; null when this device can't. Fails when it may work another time. */
export function prepareChatPhoto(photo: Photo): Promise<PreparedPhoto | null> {
  const prepared = decoding.then(() => prepare(photo))
  decoding = prepared.catch(() => {})
  return prepared
}

async function prepare(photo: Photo): Promise<PreparedPhoto | null> {
  const blob = photo.blob ?? photo.file
  const image = blob && (await decode(blob, photo))
  if (!image) return null
  try {
    const longest = Math.max(image.width, image.height)
    if (image.width * image.height > mostPixels) return null
    if (longest <= 2048 && blob.size <= mostBytes && commonFormats.includes(blob.type)) {
      return { blob, mimeType: blob.type }
    }
    for (const limit of longestSides) {
      const jpeg = await encode(image, Math.min(1, limit / longest))
      if (jpeg.size <= mostBytes) return { blob: jpeg, mimeType: 'image/jpeg' }
    }
    return null
  } finally {
    image.close()
  }
}

async function decode(blob: Blob, { name, mimeType }: Photo) {
  try {
    return await createImageBitmap(blob, { imageOrientation: 'from-image' })
  } catch {
    if (!/heic|heif/i.test(mimeType) && !/\.(heic|heif)$/i.test(name)) return null
  }
  // Few browsers know this format; the decoder is large and comes only when it is needed.
  const { heicTo } = await import('heic-to/csp')
  return heicTo({ blob, type: 'bitmap' }).catch(() => null)
}

async function encode(image: ImageBitmap, scale: number) {
  const canvas = document.createElement('canvas')
  canvas.width = Math.max(1, Math.round(image.width * scale))
  canvas.height = Math.max(1, Math.round(image.height * scale))
  try {
    const context = canvas.getContext('2d')
    if (!context) throw new Error('Image preparation unavailable')
    context.fillStyle = 'white'
    context.fillRect(0, 0, canvas.width, canvas.height)
    context.drawImage(image, 0, 0, canvas.width, canvas.height)
    return await new Promise<Blob>((resolve, reject) => {
      const done = (jpeg: Blob | null) =>
        jpeg ? resolve(jpeg) : reject(new Error('Could not prepare image'))
      canvas.toBlob(done, 'image/jpeg', 0.8)
    })
  } finally {
    // Releases the canvas's memory now instead of at some later collection.
    canvas.width = 0
    canvas.height = 0
  }
}
