import { expect, it } from 'vitest'
import { signInPage } from '#renderer/signed-in-page.test-support.ts'

const { owner } = await signInPage({ account: 'lively' })
const { account } = await import('./account.ts')
const { enqueueMessage, messageOutbox } = await import('./outbox.ts')

it('asks before the page goes that alone holds a message with a file that can’t be taken', async () => {
  const isLeavingAsked = () => !dispatchEvent(new Event('beforeunload', { cancelable: true }))
  const [bot = { id: '' }] = await account().api<{ id: string }[]>('/bots')
  const blob = new Blob([new Uint8Array(27_000_000)])
  const film = {
    id: 'film',
    name: 'film.mp4',
    mimeType: 'video/mp4',
    size: blob.size,
    path: `${owner}/film.mp4`,
    blob,
  }
  const message = { id: 'm', request_id: 'm', content: 'Have a look', attachments: [film] }
  expect(isLeavingAsked()).toBe(false)
  await expect(enqueueMessage(`/bots/${bot.id}/messages`, message)).rejects.toThrow(
    'Files must be smaller than 25 MB.',
  )
  expect(isLeavingAsked()).toBe(true)
  messageOutbox.discard('m')
  expect(isLeavingAsked()).toBe(false)
})
