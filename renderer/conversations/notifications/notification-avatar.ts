import type { MessageNotification } from '#bridge/contract.ts'
import { AVATAR_SURFACES, botAvatarColors } from '#renderer/data/avatar-colors.ts'
import { dataAddress } from '#renderer/data/data-address.ts'
import { initials } from '#renderer/data/initials.ts'

const pngAddress = 'data:image/png;base64,'
const mostBytes = 270_000

/** A bot's picture as a PNG data address; nothing when it has none that a notification can show. */
export async function notificationAvatarData(avatar: string | undefined) {
  if (!avatar || avatar.startsWith(pngAddress)) return avatar
  try {
    const { protocol, pathname } = new URL(avatar)
    if (protocol !== 'https:' || !pathname.startsWith('/avatars/')) return undefined
    const signal = AbortSignal.timeout(3_000)
    const answer = await fetch(avatar, { credentials: 'omit', redirect: 'error', signal })
    const isPicture = answer.ok && answer.headers.get('Content-Type') === 'image/png'
    const isTooLarge = Number(answer.headers.get('Content-Length')) > mostBytes
    const bytes = isPicture && !isTooLarge && (await readBytes(answer))
    return bytes ? await dataAddress(new Blob(bytes, { type: 'image/png' })) : undefined
  } catch {
    // The initials take its place.
    return undefined
  }
}

/** Nothing when there are more bytes than a notification takes. */
async function readBytes({ body }: Response) {
  const reader = body?.getReader()
  const pieces: Uint8Array<ArrayBuffer>[] = []
  let size = 0
  for (let read = await reader?.read(); read && !read.done; read = await reader?.read()) {
    size += read.value.byteLength
    if (size > mostBytes) {
      await reader?.cancel()
      return undefined
    }
    pieces.push(read.value)
  }
  return pieces
}

/** Draws a bot's initials in its colour; nothing when the page can't draw. */
export function notificationInitials(
  name: string,
  color: string | undefined,
  theme: 'light' | 'dark' = 'light',
) {
  const canvas = document.createElement('canvas')
  canvas.width = 256
  canvas.height = 256
  const drawing = canvas.getContext('2d')
  if (!drawing) return undefined
  const { foreground, background } = botAvatarColors(color, AVATAR_SURFACES[theme])
  drawing.fillStyle = background
  drawing.fillRect(0, 0, 256, 256)
  drawing.fillStyle = foreground
  drawing.font = '600 102px system-ui, sans-serif'
  drawing.textAlign = 'center'
  drawing.textBaseline = 'middle'
  drawing.fillText(initials(name), 128, 128)
  return canvas.toDataURL('image/png')
}

/** Adds what the desktop app's notifications show besides the text: a picture of the bot, and the page's theme. */
export async function withDesktopLook(notification: MessageNotification): Promise<MessageNotification> {
  const { title, color, avatar } = notification
  const theme = document.documentElement.dataset.theme === 'light' ? 'light' : 'dark'
  const picture = (await notificationAvatarData(avatar)) || notificationInitials(title, color, theme)
  return { ...notification, avatar: picture, theme }
}
