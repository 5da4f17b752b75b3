/*
 * Offers the data layer of the app on `window.storm`, so that a script driving the browser can
 * sign in, write messages and look at the outbox. Signing in, writing, listing and opening a
 * meeting go through `start` first, which repeats until the client is initialized and both the
 * outbox and the uploads know their owner. Files are made from their ids alone, so what was sent
 * can be computed again later for comparison.
 */
import { initialize, supabase } from '#renderer/data/client.ts'
import { enqueueMessage, messageOutbox } from '#renderer/data/outbox.ts'
import { timeLimits } from '#renderer/data/time-limits.ts'
import { attachmentUploads } from '#renderer/data/uploads.ts'
import { createRandom, type Random } from './random.ts'

// A service that never answers must not outlast the storm.
Object.assign(timeLimits, {
  start: 1_000,
  session: 2_000,
  read: 1_000,
  setting: 1_000,
  message: 1_000,
  preview: 1_000,
  file: 1_500,
})

export type StormMessage = {
  id: string
  bot: string
  content: string
  file?: StormFile
}
type StormFile = { id: string; kind: 'photo' | 'document'; size: number }

/** What a user does with the app's data layer, without the app around it. */
const storm = {
  /** A service that is out doesn't start; the user tries until it does. */
  async start() {
    for (;;) {
      try {
        const session = await initialize()
        const owner = session?.user.id ?? null
        // Both queues learn the owner before anyone goes on; if either fails, the whole start is
        // tried again.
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
    // The owner's id becomes the folder of the upload path. Without a file, attachments stay
    // undefined.
    const attachments = file && [await createFile(`${owner}/`, file)]
    await enqueueMessage(`/bots/${bot}/messages`, { request_id: id, content, attachments })
  },

  async list() {
    await storm.start()
    return messageOutbox.getSnapshot().map(({ id, state }) => ({ id, state }))
  },

  /** What each file holds, to be compared with what arrives. */
  async digests(files: readonly StormFile[]) {
    return Promise.all(
      files.map(async (file) => {
        // The folder goes only into the path and not into the bytes, so an empty one gives the
        // same digest.
        const { blob } = await createFile('', file)
        const digest = await crypto.subtle.digest('SHA-256', await blob.arrayBuffer())
        return [file.id, [...new Uint8Array(digest)].join()] as const
      }),
    )
  },

  retry: (id: string) => messageOutbox.retry(id),

  async openMeeting(id: string) {
    await storm.start()
    // Loaded only now, so pages that just send messages do without React and the meeting screen.
    const { showMeeting } = await import('./meeting-screen.ts')
    showMeeting(id)
  },
}

/** The same bytes whenever it is called for the same file. */
async function createFile(folder: string, { id, kind, size }: StormFile) {
  // The first eight hex digits of the id are the seed: an id beginning with 0000000a gives 10.
  const random = createRandom(Number.parseInt(id.slice(0, 8), 16))
  const blob =
    kind === 'photo'
      ? await takePhoto(size, random)
      : new Blob([Uint8Array.from({ length: size }, () => random.between(0, 255))])
  const name = kind === 'photo' ? 'photo.png' : 'document.pdf'
  const mimeType = kind === 'photo' ? 'image/png' : 'application/pdf'
  // The size is taken from the blob, since a photo's encoded length differs from the size asked
  // for.
  return { id, name, mimeType, size: blob.size, path: `${folder}${id}-${name}`, blob }
}

function takePhoto(size: number, random: Random) {
  // A size of 2050 gives a canvas 21 wide and 100 high, painted in three stripes at x = 0, 10 and
  // 20.
  const canvas = new OffscreenCanvas(Math.ceil(size / 100), 100)
  const picture = canvas.getContext('2d')
  for (let x = 0; picture && x < canvas.width; x += 10) {
    picture.fillStyle = `rgb(${random.between(0, 255)} ${random.between(0, 255)} ${random.between(0, 255)})`
    picture.fillRect(x, 0, 10, 100)
  }
  return canvas.convertToBlob()
}

export type StormPage = typeof storm
declare global {
  interface Window {
    storm?: StormPage
  }
}
window.storm = storm
// After a reload this gives the queues their owner again without waiting for a call from outside.
void storm.start()
