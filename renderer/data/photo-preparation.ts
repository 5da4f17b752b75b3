import { copyPicture, isHuge, openPicture } from './picture-copy.ts'
import { createSlots } from './slots.ts'
import { timeLimits, within } from './time-limits.ts'
import type { LocalAttachment } from './uploads/local-attachment.ts'

/** A copy of a photo that is small enough to send ahead. */
export type PreparedPhoto = { blob: Blob; mimeType: string }

type Photo = Pick<LocalAttachment, 'name' | 'mimeType' | 'blob' | 'file'>

const mostBytes = 2 * 1024 * 1024
const longestSides = [2048, 1024]
const commonFormats = ['image/jpeg', 'image/png', 'image/webp']

/** Decoded photos are the largest things in memory: there is one at a time. */
const inTurn = createSlots(1)

export function isPhotoAttachment({ name, mimeType }: Pick<Photo, 'name' | 'mimeType'>) {
  return mimeType.startsWith('image/') || /\.(png|jpe?g|webp|heic|heif)$/i.test(name)
}

/** Makes the copy; null when this device can't. Fails when it may work another time. */
export const prepareChatPhoto = (photo: Photo) => inTurn(() => prepare(photo))

async function prepare(photo: Photo): Promise<PreparedPhoto | null> {
  const blob = photo.blob ?? photo.file
  if (!blob) return null
  const opened = (await openPicture(blob)) ?? (await decodeHeic(blob, photo))
  if (!opened) return null
  try {
    return isHuge(opened) ? null : await makeCopy(blob, opened)
  } catch {
    // It would fail each time, and the message wait for ever. So its bot gets the whole file first.
    return null
  } finally {
    if (opened instanceof ImageBitmap) opened.close()
  }
}

async function makeCopy(blob: Blob, opened: HTMLImageElement | ImageBitmap): Promise<PreparedPhoto | null> {
  const longest = Math.max(opened.width, opened.height)
  if (longest <= 2048 && blob.size <= mostBytes && commonFormats.includes(blob.type)) {
    const isWhole = await createImageBitmap(blob).catch(() => null)
    isWhole?.close()
    return isWhole && { blob, mimeType: blob.type }
  }
  const picture = opened instanceof ImageBitmap ? opened : blob
  for (const limit of longestSides) {
    const jpeg = await copyPicture(picture, { longest: limit, type: 'image/jpeg', quality: 0.8 })
    if (!jpeg) return null
    if (jpeg.copy.size <= mostBytes) return { blob: jpeg.copy, mimeType: 'image/jpeg' }
  }
  return null
}

/** Few browsers know this format; the decoder is large and comes only when it is needed. */
async function decodeHeic(blob: Blob, { name, mimeType }: Photo) {
  if (!/heic|heif/i.test(mimeType) && !/\.(heic|heif)$/i.test(name)) return null
  const decoder = await import('heic-to/csp').catch((error: unknown) => {
    // An update of the service may have taken it away for as long as this page is open.
    if (navigator.onLine) return null
    throw error
  })
  if (!decoder) return null
  // It reads in a worker, which may hang or die: all other photos wait for this one.
  return within(timeLimits.picture, decoder.heicTo({ blob, type: 'bitmap' }), () => null).catch(() => null)
}
