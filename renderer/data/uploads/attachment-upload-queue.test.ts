import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { AnswerError } from '#common/answer-error.ts'
import type { Attachment } from '#common/records/attachment.ts'
import { browserOutboxStorage } from '../queue-storage.ts'
import { type AttachmentUploadEntry, createAttachmentUploadQueue } from './attachment-upload-queue.ts'
import type { LocalAttachment } from './local-attachment.ts'

type Answer = Partial<Attachment>

const file = (name: string, more: Partial<LocalAttachment> = {}): LocalAttachment => ({
  id: crypto.randomUUID(),
  name,
  mimeType: name.endsWith('.jpg') ? 'image/jpeg' : 'application/pdf',
  size: 3,
  path: `ada/${name}`,
  blob: new Blob(['abc']),
  ...more,
})
const ready = ({ name }: LocalAttachment): Answer => ({ workspace: `/w/${name}`, upload_status: 'ready' })

let device: string
beforeEach(() => {
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout', 'Date'] })
  device = `uploads-${crypto.randomUUID()}`
})
afterEach(() => void vi.useRealTimers())

async function openQueue(storage = browserOutboxStorage<AttachmentUploadEntry>(device)) {
  const sent: string[] = []
  const service = {
    sent,
    original: async (whole: LocalAttachment): Promise<Answer> => ready(whole),
    status: async (): Promise<Answer> => ({ upload_status: 'pending' }),
  }
  const prepare = vi.fn(async ({ name }: LocalAttachment) =>
    name === 'odd.jpg' ? null : { blob: new Blob(['a']), mimeType: 'image/jpeg' },
  )
  const onStored = vi.fn()
  const queue = createAttachmentUploadQueue({
    storage,
    prepare,
    async preview(_owner, _bot, { name }) {
      sent.push(`preview of ${name}`)
      const attachment_id = crypto.randomUUID()
      return { workspace: `/w/${name}`, attachment_id, vision_ready: true, upload_status: 'pending' }
    },
    original(_owner, _bot, whole) {
      sent.push(whole.name)
      return service.original(whole)
    },
    status: () => service.status(),
    onStored,
  })
  await queue.setOwner('ada')
  return { queue, service, prepare, onStored }
}

it('lets the message of a photo go after the preview, that of any other file after the whole', async () => {
  const { queue, service } = await openQueue()
  const gate = Promise.withResolvers<void>()
  service.original = (whole) => gate.promise.then(() => ready(whole))
  const photo = file('beach.jpg')
  expect(await queue.enqueue('ada', 'b', photo)).toMatchObject({
    workspace: '/w/beach.jpg',
    vision_ready: true,
  })
  const settled = vi.fn()
  const others = ['plan.pdf', 'odd.jpg'].map((name) => queue.enqueue('ada', 'b', file(name)).then(settled))
  await expect.poll(() => service.sent).toEqual(['preview of beach.jpg', 'beach.jpg', 'plan.pdf'])
  expect(settled).not.toHaveBeenCalled()

  gate.resolve()
  await Promise.all(others)
  expect(service.sent.at(-1)).toBe('odd.jpg')
  expect(await queue.finish('ada', 'b', photo)).toMatchObject({ upload_status: 'ready' })
  expect(await queue.enqueue('ada', 'b', photo)).toMatchObject({ upload_status: 'ready' })
  expect(service.sent).toHaveLength(4)
})

it('goes on after a reload without making the preview again', async () => {
  const first = await openQueue()
  first.service.original = () => Promise.reject(new Error('Connection lost'))
  const photo = file('beach.jpg')
  await first.queue.enqueue('ada', 'b', photo)
  await expect.poll(vi.getTimerCount).toBe(1)
  await first.queue.setOwner(null)

  const { queue, service, prepare } = await openQueue()
  expect(await queue.finish('ada', 'b', photo)).toMatchObject({ upload_status: 'ready' })
  expect(service.sent).toEqual(['beach.jpg'])
  expect(prepare).not.toHaveBeenCalled()
  expect(await browserOutboxStorage(device).load('ada')).toEqual([])
})

it('tries again after growing pauses until the service has the whole file', async () => {
  const { queue, service, prepare, onStored } = await openQueue()
  service.original = async () => ({ upload_status: 'pending' })
  await expect(queue.enqueue('ada', 'b', file('odd.jpg'))).rejects.toThrow('Original is still uploading')
  for (const [tries, seconds] of [1, 2, 4, 8, 16, 32, 60, 60].entries()) {
    vi.advanceTimersByTime(seconds * 1000 - 1)
    expect(service.sent).toHaveLength(tries + 1)
    vi.advanceTimersByTime(1)
    await expect.poll(() => service.sent.length).toBe(tries + 2)
    await expect.poll(vi.getTimerCount).toBe(1)
  }
  // What this device can't make smaller it doesn't try again.
  expect(prepare).toHaveBeenCalledOnce()
  expect(onStored).not.toHaveBeenCalled()
  service.original = async (whole) => ready(whole)
  queue.wake()
  await expect.poll(() => onStored.mock.calls).toEqual([[expect.any(String), ready(file('odd.jpg'))]])
})

it('sends a refused file again only when something may have changed, and drops it for one that needs the room', async () => {
  const { queue, service } = await openQueue()
  service.original = async (whole) => {
    if (whole.name.startsWith('huge')) throw new AnswerError('Too large', 413)
    return ready(whole)
  }
  const megabytes = (count: number) => ({ size: count * 1024 * 1024 })
  const huge = [file('huge1', megabytes(90)), file('huge2', megabytes(90))]
  for (const refused of huge) {
    await expect(queue.enqueue('ada', 'b', refused)).rejects.toMatchObject({ status: 413 })
  }
  expect(vi.getTimerCount()).toBe(0)
  queue.wake()
  await expect.poll(() => service.sent).toEqual(['huge1', 'huge2', 'huge1', 'huge2'])

  await expect
    .poll(() => queue.enqueue('ada', 'b', file('plan.pdf', megabytes(25))))
    .toMatchObject({
      upload_status: 'ready',
    })
  const left = await browserOutboxStorage<AttachmentUploadEntry>(device).load('ada')
  expect(left.map(({ body }) => body.attachments[0].name)).toEqual(['huge2'])
})

it('refuses the 51st waiting file and more than 200 MB', async () => {
  const { queue, service } = await openQueue()
  service.original = () => new Promise(() => {})
  const full = 'Pending uploads exceed local storage limits. Let uploads finish before adding more.'
  const tooMuch = file('film.mov', { size: 200 * 1024 * 1024 - 2 })
  const enqueue = (added: LocalAttachment) => queue.enqueue('ada', 'b', added)
  void enqueue(file('0.pdf'))
  await expect(enqueue(tooMuch)).rejects.toThrow(full)
  for (let number = 1; number < 50; number += 1) void enqueue(file(`${number}.pdf`))
  await expect(enqueue(file('50.pdf'))).rejects.toThrow(full)
  expect(service.sent.length).toBeLessThanOrEqual(2)
})

it('tells when the bytes are nowhere', async () => {
  const { queue, service } = await openQueue()
  const lost = {
    message: 'Original is not saved on this device. Reattach the file to retry.',
    status: 422,
  }
  const empty = file('plan.pdf', { blob: undefined })
  await expect(queue.enqueue('ada', 'b', empty)).rejects.toMatchObject(lost)
  await expect(queue.finish('ada', 'b', empty)).rejects.toMatchObject(lost)
  service.status = async () => ({ upload_status: 'ready' })
  expect(await queue.finish('ada', 'b', empty)).toEqual({ upload_status: 'ready' })
})

it('waits for no file that the browser has lost, and takes it anew', async () => {
  const unreadable = new Blob(['abc'])
  unreadable.slice = () => unreadable
  unreadable.arrayBuffer = () => Promise.reject(new DOMException('Gone', 'NotReadableError'))
  const plan = file('plan.pdf')
  const lost = { ...plan, blob: unreadable }
  const storage = browserOutboxStorage<AttachmentUploadEntry>(device)
  const kept = { owner: 'ada', id: plan.id ?? '', path: 'b', createdAt: '', state: 'pending' as const }
  storage.load = async () => [{ ...kept, body: { attachments: [lost] } }]

  const { queue, service } = await openQueue(storage)
  await expect(queue.enqueue('ada', 'b', lost)).rejects.toMatchObject({ status: 422 })
  expect(await queue.enqueue('ada', 'b', plan)).toMatchObject({ upload_status: 'ready' })
  expect(service.sent).toEqual(['plan.pdf'])
})

it('uploads a file once from two tabs', async () => {
  const first = await openQueue()
  const gate = Promise.withResolvers<void>()
  first.service.original = (whole) => gate.promise.then(() => ready(whole))
  const plan = file('plan.pdf')
  const sending = first.queue.enqueue('ada', 'b', plan)
  await expect.poll(() => first.service.sent).toEqual(['plan.pdf'])

  const second = await openQueue()
  second.service.status = async () => ({ upload_status: 'ready' })
  const finishing = second.queue.finish('ada', 'b', plan)
  gate.resolve()
  expect(await sending).toMatchObject({ upload_status: 'ready' })
  expect(await finishing).toEqual({ upload_status: 'ready' })
  expect(second.service.sent).toEqual([])
})
