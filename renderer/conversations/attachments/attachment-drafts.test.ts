import { expect, test, vi } from 'vitest'
import { createAttachmentDrafts } from './attachment-drafts.ts'

type Options = Parameters<typeof createAttachmentDrafts>[0]

const textFile = (name = 'Plan.txt') => new File(['text'], name, { type: 'text/plain' })

function setUp(services: Partial<Options> = {}) {
  const enqueue = vi.fn<Options['enqueue']>(async () => undefined as never)
  const onSent = vi.fn<Options['onSent']>()
  const showError = vi.fn<Options['showError']>()
  const attachments = createAttachmentDrafts({
    owner: 'ada',
    upload: async (bot, file) => ({ attachment_id: file.id, workspace: `/w/ada/bots/${bot}/${file.name}` }),
    enqueue,
    onSent,
    showError,
    ...services,
  })
  const sent = () => enqueue.mock.calls.map(([path, body]) => ({ path, ...body }))
  return { ...attachments, sent, onSent, showError }
}

test('a message for three bots takes the same files to each, uploaded for that bot alone', async () => {
  const { add, submitTo, getSnapshot, sent } = setUp()
  add('rosa', [textFile(), textFile('Budget.txt')], 'library')
  await expect
    .poll(() => getSnapshot().drafts.library?.map(({ status }) => status))
    .toEqual(['ready', 'ready'])

  const recipients = ['rosa', 'milo', 'kai'].map((bot) => ({ bot, getsCopies: bot !== 'rosa' }))
  const ids = submitTo(recipients, 'Please read', 'library') || []
  expect(getSnapshot().drafts.library).toEqual([])
  await expect.poll(() => getSnapshot().outgoing).toEqual([])

  expect(sent().map(({ path, request_id }) => [path, request_id])).toEqual([
    ['/bots/rosa/messages', ids[0]],
    ['/bots/milo/messages', ids[1]],
    ['/bots/kai/messages', ids[2]],
  ])
  const files = sent().flatMap(({ attachments = [] }) => attachments)
  expect(files.map(({ name }) => name)).toEqual(Array(3).fill(['Plan.txt', 'Budget.txt']).flat())
  expect(files.map(({ workspace }) => Boolean(workspace))).toEqual([true, true, false, false, false, false])
  expect(new Set(files.map(({ path }) => path)).size).toBe(6)
  expect(files.every(({ blob }) => blob?.size === 4)).toBe(true)
})

test('a file that changes on disk after it was attached is sent as it was', async () => {
  const { add, submitTo, getSnapshot, sent } = setUp()
  const file = textFile()
  add('rosa', [file])
  await expect.poll(() => getSnapshot().drafts.rosa?.[0]?.status).toBe('ready')
  submitTo([{ bot: 'rosa' }, { bot: 'milo', getsCopies: true }], 'Please read', 'rosa')
  await expect.poll(() => sent().length).toBe(2)
  for (const { attachments } of sent()) {
    const blob = attachments?.[0]?.blob
    expect(blob).not.toBe(file)
    expect(await blob?.text()).toBe('text')
  }
})

test('a file that is too large fails its message, which can only be taken back', async () => {
  const { add, submit, edit, getSnapshot, sent, showError } = setUp()
  const large = new File([new Uint8Array(30 * 1024 * 1024)], 'Film.mov')
  add('rosa', [large])
  const id = submit('rosa', 'Look')
  const [message] = getSnapshot().outgoing
  expect(message).toMatchObject({ id, status: 'error', error: expect.stringContaining('30.0 MB') })
  expect(showError).toHaveBeenCalledExactlyOnceWith('Message didn’t send. Please try again.')

  add('rosa', [textFile()])
  expect(submit('rosa', 'Another')).toBe(false)
  expect(message && edit(message)).toBe(true)
  expect(getSnapshot().outgoing).toEqual([])
  expect(getSnapshot().drafts.rosa?.map(({ name }) => name)).toEqual(['Film.mov', 'Plan.txt'])
  expect(sent()).toEqual([])
})

test('a message that the outbox refuses keeps its id when it is sent again', async () => {
  const enqueue = vi.fn<Options['enqueue']>().mockRejectedValueOnce(new Error('Storage is full'))
  const { add, submit, retry, getSnapshot, onSent } = setUp({ enqueue })
  add('rosa', [textFile()])
  const id = submit('rosa', '')
  await expect.poll(() => getSnapshot().outgoing[0]?.error).toBe('Storage is full')
  const [failed] = getSnapshot().outgoing
  if (failed) retry(failed)
  await expect.poll(() => getSnapshot().outgoing).toEqual([])
  expect(enqueue.mock.calls.map(([, body]) => [body.request_id, body.content])).toEqual(
    Array(2).fill([id, 'Attached files']),
  )
  expect(onSent).toHaveBeenCalledExactlyOnceWith('rosa', id)
})

test('a file whose upload failed is ready once the queue has brought it to the service', async () => {
  const { add, markStored, getSnapshot } = setUp({ upload: () => Promise.reject(new Error('Upload failed')) })
  add('rosa', [textFile()])
  await expect.poll(() => getSnapshot().drafts.rosa?.[0]?.status).toBe('error')
  markStored(getSnapshot().drafts.rosa?.[0]?.id ?? '', { workspace: '/w/plan' })
  expect(getSnapshot().drafts.rosa).toMatchObject([
    { status: 'ready', error: undefined, workspace: '/w/plan' },
  ])
})

test('a failed upload can be tried again', async () => {
  const upload = vi
    .fn<Options['upload']>()
    .mockRejectedValueOnce(new Error('Upload failed'))
    .mockResolvedValue({})
  const { add, retryFile, getSnapshot } = setUp({ upload })
  add('rosa', [textFile()])
  await expect
    .poll(() => getSnapshot().drafts.rosa?.[0])
    .toMatchObject({ status: 'error', error: 'Upload failed' })
  const [failed] = getSnapshot().drafts.rosa ?? []
  if (failed) retryFile(failed, 'rosa')
  await expect.poll(() => getSnapshot().drafts.rosa?.[0]).toMatchObject({ status: 'ready', error: undefined })
})
