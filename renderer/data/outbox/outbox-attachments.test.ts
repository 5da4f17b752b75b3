import { expect, it, vi } from 'vitest'
import { MAX_ATTACHMENT_BYTES } from '#common/records/attachment.ts'
import type { LocalAttachment } from '../uploads/local-attachment.ts'
import { prepareOutboxAttachments } from './outbox-attachments.ts'
import type { OutboxEntry } from './outbox-entry.ts'

const file = (name: string, more: Partial<LocalAttachment> = {}): LocalAttachment => ({
  name,
  mimeType: 'application/pdf',
  size: 3,
  path: `ada/${name}`,
  blob: new Blob(['pdf']),
  ...more,
})

function entryWith(attachments: LocalAttachment[]): OutboxEntry {
  const client_context = {
    platform: 'web',
    layout: 'desktop',
    app_version: '1.0.0',
    source_commit: '',
  } as const
  const body = { request_id: '1', content: 'Look', attachments, client_context }
  return {
    owner: 'ada',
    id: '1',
    path: '/bots/b/messages',
    body,
    createdAt: '',
    state: 'pending',
    nativeAttempted: false,
  }
}

const uploaded = ({ name }: LocalAttachment) => ({
  workspace: `/w/${name}`,
  attachment_id: name,
  upload_status: 'ready' as const,
})

it('uploads three files at once, keeps what arrived when one fails, and sends no bytes', async () => {
  const names = ['1', '2', '3', '4']
  const entry = entryWith(names.map((name) => file(name)))
  const update = vi.fn(async () => {})
  const finish = vi.fn()
  const upload = vi.fn(async (sent: LocalAttachment) => {
    if (sent.name === '2') throw new Error('Connection lost')
    return uploaded(sent)
  })
  await expect(prepareOutboxAttachments(entry, { update }, { upload, finish })).rejects.toThrow(
    'Connection lost',
  )
  expect(upload).toHaveBeenCalledTimes(3)
  expect(update).toHaveBeenCalledOnce()

  upload.mockImplementation(async (sent) => uploaded(sent))
  const body = await prepareOutboxAttachments(entry, { update }, { upload, finish })
  expect(upload.mock.calls.slice(3).map(([sent]) => sent.name)).toEqual(['2', '4'])
  expect(finish).not.toHaveBeenCalled()
  expect(body).toMatchObject({ mode: 'interrupt', content: 'Look' })
  expect(body.attachments.map(({ workspace }) => workspace)).toEqual(names.map((name) => `/w/${name}`))
  expect(body.attachments[0]).not.toHaveProperty('blob')
})

it('finishes only what its bot can neither open nor see', async () => {
  const stored = { workspace: '/w', attachment_id: 'id', upload_status: 'pending' } as const
  const finish = vi.fn(async () => ({ upload_status: 'ready' as const }))
  const entry = entryWith([
    file('waiting.pdf', stored),
    file('seen.jpg', { ...stored, vision_ready: true }),
    file('whole.pdf', { ...stored, upload_status: 'ready' }),
  ])
  const body = await prepareOutboxAttachments(entry, { update: async () => {} }, { upload: vi.fn(), finish })
  expect(finish).toHaveBeenCalledOnce()
  expect(body.attachments.map(({ upload_status }) => upload_status)).toEqual(['ready', 'pending', 'ready'])
})

it('refuses a file over 25 MB', async () => {
  const upload = vi.fn()
  const entry = entryWith([file('film.mov', { size: MAX_ATTACHMENT_BYTES + 1 })])
  const preparing = prepareOutboxAttachments(entry, { update: async () => {} }, { upload, finish: vi.fn() })
  await expect(preparing).rejects.toMatchObject({
    message: 'Files must be smaller than 25 MB.',
    status: 422,
  })
  expect(upload).not.toHaveBeenCalled()
})
