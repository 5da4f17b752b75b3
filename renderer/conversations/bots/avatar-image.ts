import { copyPicture } from '#renderer/data/picture-copy.ts'
import { t } from '#renderer/data/texts.ts'

/** The largest image file that can become a bot's picture: 10 MiB. */
export const avatarInputLimit = 10 * 1024 * 1024

/** The edge of a stored picture in pixels. */
const avatarSize = 256

export const avatarTypes = ['image/png', 'image/jpeg', 'image/webp', 'image/gif']

/** The largest centred square of an image. */
export function avatarCrop(width: number, height: number) {
  const side = Math.min(width, height)
  if (!(side > 0 && Number.isFinite(width) && Number.isFinite(height))) {
    throw new Error(t('Could not read this image.'))
  }
  return { left: Math.floor((width - side) / 2), top: Math.floor((height - side) / 2), side }
}

/** Makes a bot's picture of an image file: a small square PNG data address. */
export async function avatarImage(file: File) {
  if (!avatarTypes.includes(file.type)) throw new Error(t('Choose a PNG, JPEG, WebP, or GIF image.'))
  if (file.size > avatarInputLimit) throw new Error(t('Choose an image smaller than 10 MB.'))
  // The page would stand still while it reads a large one itself.
  const small = await copyPicture(file, { longest: 4 * avatarSize, type: 'image/png' })
  if (!small) throw new Error(t('Could not read this image.'))
  const picture = await createImageBitmap(small.copy)
  const canvas = document.createElement('canvas')
  canvas.width = avatarSize
  canvas.height = avatarSize
  const context = canvas.getContext('2d')
  if (!context) throw new Error(t('Could not prepare this image.'))
  const { left, top, side } = avatarCrop(picture.width, picture.height)
  context.imageSmoothingQuality = 'high'
  context.drawImage(picture, left, top, side, side, 0, 0, avatarSize, avatarSize)
  picture.close()
  return canvas.toDataURL('image/png')
}

/** What the user's message asks of a bot that is to make its own picture. */
export function avatarMessage(description: string) {
  return t('Generate profile picture: {{v0}}', { v0: description.trim() })
}
