import { beforeEach, expect, it, vi } from 'vitest'
import { stopTimers } from '#renderer/stop-timers.test-support.ts'
import { isPhotoAttachment, prepareChatPhoto } from './photo-preparation.ts'

// A busy computer may need longer for a picture than a page waits.
beforeEach(() => stopTimers())

type Size = { width: number; height: number }

/** Noise doesn't compress, so a photo of it is as large as photos get. */
async function picture(type: string, { width, height }: Size, { noisy = false, clear = false } = {}) {
  const canvas = new OffscreenCanvas(width, height)
  const context = canvas.getContext('2d')
  if (!context) throw new Error('This browser cannot draw')
  if (!clear) context.fillRect(0, 0, width, height)
  if (noisy) {
    const image = context.createImageData(width, height)
    const pixels = new Uint32Array(image.data.buffer)
    for (let at = 0; at < pixels.length; at += 16_384) {
      crypto.getRandomValues(pixels.subarray(at, at + 16_384))
    }
    for (let at = 3; at < image.data.length; at += 4) image.data[at] = 255
    context.putImageData(image, 0, 0)
  }
  return canvas.convertToBlob({ type, quality: 0.9 })
}

async function prepared(blob: Blob, name = 'photo') {
  const photo = await prepareChatPhoto({ name, mimeType: blob.type, blob })
  if (!photo) return null
  const { width, height } = await createImageBitmap(photo.blob)
  return { type: photo.mimeType, width, height, isOriginal: photo.blob === blob }
}

it.each([
  [
    'keeps a small picture',
    'image/png',
    { width: 150, height: 100 },
    { type: 'image/png', isOriginal: true },
  ],
  ['shrinks a wide one', 'image/png', { width: 4000, height: 3000 }, { width: 2048, height: 1536 }],
  [
    'keeps a strip at least one pixel wide',
    'image/png',
    { width: 1, height: 5000 },
    { width: 1, height: 2048 },
  ],
])('%s', async (_, type, size, expected) => {
  expect(await prepared(await picture(type, size))).toMatchObject(expected)
})

it('shrinks further what is still too large for its bytes', async () => {
  const noisy = await picture('image/jpeg', { width: 2048, height: 2048 }, { noisy: true })
  expect(await prepared(noisy)).toMatchObject({ type: 'image/jpeg', width: 1024, height: 1024 })
})

it('puts transparent pictures on white', async () => {
  const clear = await picture('image/png', { width: 3000, height: 10 }, { clear: true })
  const photo = await prepareChatPhoto({ name: 'logo.png', mimeType: 'image/png', blob: clear })
  if (!photo) throw new Error('Not prepared')
  const context = new OffscreenCanvas(1, 1).getContext('2d')
  context?.drawImage(await createImageBitmap(photo.blob), 0, 0)
  expect([...(context?.getImageData(0, 0, 1, 1).data ?? [])]).toEqual([255, 255, 255, 255])
})

it('reads the photos of phones, which browsers can’t, also after one that was never read', async () => {
  const blob = await (await fetch(new URL('./photo-preparation.heic', import.meta.url))).blob()
  const photo = new Blob([blob], { type: '' })
  vi.spyOn(Worker.prototype, 'postMessage').mockImplementationOnce(() => {})
  const first = prepared(photo, 'IMG_1.HEIC')
  const second = prepared(photo, 'IMG_2.HEIC')
  await expect.poll(() => vi.getTimerCount()).toBe(1)
  vi.runAllTimers()
  expect(await first).toBeNull()
  expect(await second).toMatchObject({ type: 'image/jpeg', width: 64, height: 48 })
})

it('leaves alone what it can’t read, and what is too large to decode twice', async () => {
  const unreadable = new Blob(['text'])
  expect(await prepared(unreadable, 'a.png')).toBeNull()
  expect(await prepared(unreadable, 'a.HEIF')).toBeNull()
  expect(await prepared(await picture('image/jpeg', { width: 8000, height: 7000 }))).toBeNull()
})

it('holds up no message with a picture that can’t be copied', async () => {
  vi.spyOn(Worker.prototype, 'postMessage').mockImplementationOnce(() => {
    throw new DOMException('The picture could not be cloned', 'DataCloneError')
  })
  expect(await prepared(await picture('image/png', { width: 3000, height: 10 }))).toBeNull()
})

it('knows photos by their type or their name', () => {
  expect(isPhotoAttachment({ name: 'scan', mimeType: 'image/gif' })).toBe(true)
  expect(isPhotoAttachment({ name: 'IMG_1.HeIc', mimeType: '' })).toBe(true)
  expect(isPhotoAttachment({ name: 'jpg.pdf', mimeType: 'application/pdf' })).toBe(false)
})
