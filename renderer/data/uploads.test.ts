import { expect, it } from 'vitest'
import { signInPage } from '#renderer/signed-in-page.test-support.ts'

const { owner, service } = await signInPage({ account: 'lively' })
const { account } = await import('./account.ts')
const { api } = account()
const { attachmentUploads, retryChatAttachment, uploadChatAttachment } = await import('./uploads.ts')

const plan = () => ({
  id: crypto.randomUUID(),
  name: 'plan.pdf',
  mimeType: 'application/pdf',
  size: 3,
  path: `${owner}/plan.pdf`,
  blob: new Blob(['pdf']),
})

it('brings a file to its bot, also while somebody who has left still had one to send', async () => {
  const [bot = { id: '' }] = await api<{ id: string }[]>('/bots')
  await expect(uploadChatAttachment(bot.id, plan(), 'somebody else')).rejects.toThrow('Account changed')
  // The queue is still the signed-in user's.
  expect(await attachmentUploads.enqueue(owner, bot.id, plan())).toMatchObject({ upload_status: 'ready' })
  expect(await uploadChatAttachment(bot.id, plan(), owner)).toMatchObject({ upload_status: 'ready' })
})

it('asks for no bot that a file doesn’t name', async () => {
  const asked = (await service.requests()).length
  const lost = 'Original is not saved on this device. Reattach the file to retry.'
  await expect(retryChatAttachment({ ...plan(), workspace: '/a/b' })).rejects.toThrow(lost)
  expect(await service.requests()).toHaveLength(asked)
})
