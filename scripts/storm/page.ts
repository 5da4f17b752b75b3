import { initialize, supabase } from '#renderer/data/client.ts'
import { enqueueMessage, messageOutbox } from '#renderer/data/outbox.ts'
import { attachmentUploads } from '#renderer/data/uploads.ts'

export type StormMessage = {
  id: string
  bot: string
  content: string
  file?: { id: string; kind: 'photo' | 'document'; size: number }
}

/** What a user does with the app's data layer, without the app around it. */
const storm = {
  /** A service that is out doesn't start; the user tries until it does. */
  async start() {
    for (;;) {
      try {
        const session = await initialize()
        const owner = session?.user.id ?? null
        await Promise.all([messageOutbox.setOwner(owner), attachmentUploads.setOwner(owner)])
        return owner
      } catch {
        await new Promise((resolve) => setTimeout(resolve, 100))
      }
    }
  },

  async signIn(tokens: { access_token: string; refresh_token: string }) {
    await storm.start()
    const { error } = await supabase().auth.setSession(tokens)
    if (error) throw error
  },

  async write({ id, bot, content, file }: StormMessage) {
    const owner = await storm.start()
    const attachments = file && [await createFile(`${owner}/`, file)]
    await enqueueMessage(`/bots/${bot}/messages`, { request_id: id, content, attachments })
  },

  async list() {
    await storm.start()
    return messageOutbox.getSnapshot().map(({ id, state }) => ({ id, state }))
  },

  retry: (id: string) => messageOutbox.retry(id),
}

async function createFile(folder: string, { id, kind, size }: NonNullable<StormMessage['file']>) {
  const blob = kind === 'photo' ? await takePhoto(size) : new Blob([new Uint8Array(size)])
  const name = kind === 'photo' ? 'photo.png' : 'document.pdf'
  const mimeType = kind === 'photo' ? 'image/png' : 'application/pdf'
  return { id, name, mimeType, size: blob.size, path: `${folder}${id}-${name}`, blob }
}

function takePhoto(size: number) {
  const canvas = new OffscreenCanvas(Math.ceil(size / 100), 100)
  canvas.getContext('2d')?.fillRect(10, 10, 50, 50)
  return canvas.convertToBlob()
}

export type StormPage = typeof storm
declare global {
  interface Window {
    storm?: StormPage
  }
}
window.storm = storm
void storm.start()
