import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { AnswerError } from '#common/answer-error.ts'
import { browserOutboxStorage } from '../queue-storage.ts'
import type { ClientContext } from './client-context.ts'
import { createMessageOutbox } from './message-outbox.ts'
import type { OutboxEntry } from './outbox-entry.ts'
import { retainedByOutbox } from './user-outbox.ts'

const bot = (name: string) => `/bots/${name}/messages`
const message = (id: string, content = id) => ({ request_id: id, content })
const refusal = (status: number, definitelyRejected = true) =>
  Object.assign(new AnswerError(`Refused with ${status}`, status), { definitelyRejected })

const clientContext = (): ClientContext => ({
  platform: 'web',
  layout: 'desktop',
  app_version: '1.0.0',
  source_commit: '0'.repeat(40),
})

/** The runtime: `sent` lists each submission that reached it; `answer` decides how the next ones end. */
function startService() {
  const service = {
    sent: [] as string[],
    accepted: new Set<string>(),
    lookups: [] as string[],
    isReachable: true,
    answer: async (_entry: OutboxEntry): Promise<unknown> => undefined,
    lookup: async () => {},
    take(entry: OutboxEntry) {
      service.accepted.add(entry.id)
      return { accepted: true, run_id: `run of ${entry.id}` }
    },
  }
  return service
}

function openPage(
  service: ReturnType<typeof startService>,
  name: string,
  storage = browserOutboxStorage<OutboxEntry>(name),
) {
  const accepted = vi.fn()
  const outbox = createMessageOutbox({
    storage,
    async deliver(entry, beforeNativeSubmit) {
      if (entry.path !== '/insights') await beforeNativeSubmit()
      service.sent.push(entry.id)
      await service.answer(entry)
      return service.take(entry)
    },
    async reconcile({ id }) {
      service.lookups.push(id)
      await service.lookup()
      return service.accepted.has(id) ? { accepted: true, run_id: `run of ${id}` } : null
    },
    isReachable: () => service.isReachable,
    clientContext,
    onAccepted: accepted,
  })
  const states = () => Object.fromEntries(outbox.getSnapshot().map(({ id, state }) => [id, state]))
  return { outbox, states, accepted }
}

let service: ReturnType<typeof startService>
let device: string

beforeEach(() => {
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout', 'Date'] })
  service = startService()
  device = `outbox-${crypto.randomUUID()}`
})
afterEach(() => void vi.useRealTimers())

async function signedIn(user = 'ada') {
  const page = openPage(service, device)
  await page.outbox.setOwner(user)
  return page
}

it('sends one message at a time to each bot, in order, and to all bots at once', async () => {
  const { outbox, states } = await signedIn()
  const gate = Promise.withResolvers<void>()
  service.answer = ({ id }) => (id === 'a1' ? gate.promise : Promise.resolve())
  const ids = ['a1', 'a2', 'b1', 'b2']
  await Promise.all(ids.map((id) => outbox.enqueue('ada', bot(id.slice(0, 1)), message(id))))
  await expect.poll(states).toEqual({ a1: 'pending', a2: 'pending', b1: 'accepted', b2: 'accepted' })
  expect(service.sent).toEqual(['a1', 'b1', 'b2'])
  // No pause was needed for that.
  expect(vi.getTimerCount()).toBe(0)

  gate.resolve()
  await expect.poll(states).toEqual({ a1: 'accepted', a2: 'accepted', b1: 'accepted', b2: 'accepted' })
  outbox.reconcile(bot('a'), ['a1', 'b1'])
  expect(states()).toEqual({ a2: 'accepted', b1: 'accepted', b2: 'accepted' })
})

it('sends an id once however often it is given, and answers everybody', async () => {
  const { outbox } = await signedIn()
  const answer = { accepted: true, run_id: 'run of 1' }
  const sends = [outbox.send('ada', bot('a'), message('1')), outbox.send('ada', bot('a'), message('1'))]
  expect(await Promise.all(sends)).toEqual([answer, answer])
  expect(await outbox.send('ada', bot('a'), message('1'))).toEqual({ accepted: true })
  expect(service.sent).toEqual(['1'])
})

it('tries again after growing pauses, and at once when the network is back', async () => {
  const { outbox, states } = await signedIn()
  service.answer = () => Promise.reject(refusal(429))
  await outbox.enqueue('ada', bot('a'), message('1'))
  await expect.poll(vi.getTimerCount).toBe(1)
  for (const [tries, seconds] of [1, 2, 4, 8, 16, 30, 30].entries()) {
    vi.advanceTimersByTime(seconds * 1000 - 1)
    expect(service.sent).toHaveLength(tries + 1)
    vi.advanceTimersByTime(1)
    await expect.poll(() => service.sent.length).toBe(tries + 2)
    await expect.poll(vi.getTimerCount).toBe(1)
  }
  expect(service.lookups).toEqual([])

  service.answer = () => Promise.resolve()
  outbox.wake()
  await expect.poll(states).toEqual({ 1: 'accepted' })
})

it('keeps a refused message for its user, who can send it again before the others', async () => {
  const { outbox } = await signedIn()
  service.answer = () => Promise.reject(refusal(404))
  const error = await outbox.send('ada', bot('a'), message('1', 'first text')).catch((reason) => reason)
  expect(error).toMatchObject({ message: 'Refused with 404', status: 404 })
  expect(retainedByOutbox(error)).toBe(true)

  const afterReload = await signedIn()
  expect(afterReload.states()).toEqual({ 1: 'failed' })
  service.answer = () => Promise.resolve()
  await afterReload.outbox.send('ada', bot('a'), message('1', 'second text'))
  expect(afterReload.outbox.getSnapshot()[0]?.body.content).toBe('first text')
  expect(service.lookups).toEqual([])
})

it.each([
  ['has it', true, 'accepted'],
  ['does not have it', false, 'failed'],
])('asks the runtime about a message that a reload interrupted: it %s', async (_, taken, state) => {
  await leaveWhileSending('1')
  if (taken) service.accepted.add('1')
  const { outbox, states } = await signedIn()
  await expect.poll(states).toEqual({ 1: state })
  expect(service.sent).toEqual([])
  if (taken) return

  expect(outbox.getSnapshot()[0]?.nativeAttempted).toBe(true)
  // What the user asked for holds until the runtime can be asked, and then for one time.
  service.lookup = vi.fn(async () => {}).mockRejectedValueOnce(new Error('offline'))
  service.answer = () => Promise.reject(new Error('Connection lost'))
  await outbox.retry('1')
  for (const sent of [[], ['1']]) {
    await expect.poll(vi.getTimerCount).toBe(1)
    expect(service.sent).toEqual(sent)
    vi.runOnlyPendingTimers()
  }
  await expect.poll(states).toEqual({ 1: 'failed' })
  service.answer = () => Promise.resolve()
  await outbox.retry('1')
  await expect.poll(states).toEqual({ 1: 'accepted' })
  expect(service.sent).toEqual(['1', '1'])
})

it('sends what was written during an outage by itself afterwards, in order', async () => {
  const { outbox, states } = await signedIn()
  service.isReachable = false
  service.lookup = service.answer = async () => {
    throw new Error('Connection lost')
  }
  for (const id of ['1', '2']) await outbox.enqueue('ada', bot('a'), message(id))
  await expect.poll(vi.getTimerCount).toBe(1)
  expect(service.sent).toEqual([])

  service.lookup = service.answer = async () => {}
  outbox.wake()
  await expect.poll(states).toEqual({ 1: 'accepted', 2: 'accepted' })
  expect(service.sent).toEqual(['1', '2'])
})

/** Leaves on the device what it holds while a message is on its way, as a reload would. */
async function leaveWhileSending(id: string) {
  const storage = browserOutboxStorage<OutboxEntry>(device)
  const { outbox } = await signedIn()
  let held: OutboxEntry | undefined
  service.answer = async () => {
    held = await storage.read({ owner: 'ada', id })
    throw refusal(400)
  }
  await outbox.send('ada', bot('a'), message(id)).catch(() => {})
  await outbox.setOwner(null)
  if (held) await storage.put(held)
  service.answer = async () => {}
  service.sent.length = 0
}

it('keeps the order of messages over a reload, whatever the clock does', async () => {
  const { outbox } = await signedIn()
  service.answer = () => Promise.reject(refusal(429))
  for (const id of ['c', 'a']) await outbox.enqueue('ada', bot('a'), message(id))
  vi.setSystemTime(0)
  await outbox.enqueue('ada', bot('a'), message('b'))
  await expect.poll(vi.getTimerCount).toBe(1)
  await outbox.setOwner(null)

  service.answer = () => Promise.resolve()
  service.sent.length = 0
  await signedIn()
  await expect.poll(() => service.sent).toEqual(['c', 'a', 'b'])
})

it('sends what is whole, whatever else the device has kept', async () => {
  const storage = browserOutboxStorage<OutboxEntry>(device)
  const entry = { owner: 'ada', path: bot('a'), state: 'pending' as const, nativeAttempted: false }
  const body = { ...message('whole'), client_context: clientContext() }
  const damaged = { body: { ...body, attachments: [null] } } as unknown as OutboxEntry
  await storage.put({ ...entry, id: 'no body', createdAt: '2026-01-01' } as OutboxEntry)
  await storage.put({ ...entry, ...damaged, id: 'no file', createdAt: '2026-01-02' })
  await storage.put({ ...entry, id: 'whole', body, createdAt: '2026-01-03' })
  const { states } = await signedIn()
  await expect.poll(() => service.sent).toEqual(['whole'])
  expect(Object.keys(states())).toEqual(['whole'])
})

it('sends files without touching the composer’s own records, and lets go of their bytes', async () => {
  const { outbox } = await signedIn()
  const file = {
    name: 'a.pdf',
    mimeType: 'application/pdf',
    size: 3,
    path: 'ada/a.pdf',
    blob: new Blob(['pdf']),
  }
  const given = { ...file }
  service.answer = async ({ body }) => Object.assign(body.attachments?.[0] ?? {}, { workspace: '/w' })
  await outbox.send('ada', bot('a'), { ...message('1'), attachments: [given] })
  expect(given).toEqual(file)
  const [sent] = outbox.getSnapshot()[0]?.body.attachments ?? []
  expect(sent).toMatchObject({ name: 'a.pdf', workspace: '/w' })
  expect(sent).not.toHaveProperty('blob')
})

it.each([bot('a'), '/insights'])('lets two tabs neither double nor fail a message to %s', async (path) => {
  const first = await signedIn()
  const gate = Promise.withResolvers<void>()
  service.answer = () => gate.promise
  await first.outbox.enqueue('ada', path, message('1'))
  await expect.poll(() => service.sent).toEqual(['1'])

  const second = await signedIn()
  second.outbox.wake()
  expect(second.states()).toEqual({ 1: 'pending' })
  gate.resolve()
  await expect.poll(second.states).toEqual({ 1: 'accepted' })
  expect(first.states()).toEqual({ 1: 'accepted' })
  expect(service.sent).toEqual(['1'])
})

it('sends what a tab left behind that was closed, in its place among the others', async () => {
  const [closed, open] = [await signedIn(), await signedIn()]
  service.answer = () => Promise.reject(refusal(429))
  await closed.outbox.enqueue('ada', bot('a'), message('1'))
  await expect.poll(() => service.sent).toEqual(['1'])
  await closed.outbox.setOwner(null)
  vi.advanceTimersByTime(1)
  await open.outbox.enqueue('ada', bot('a'), message('2'))
  await expect.poll(() => service.sent).toEqual(['1', '2'])

  service.answer = async () => {}
  open.outbox.wake()
  await expect.poll(open.states).toEqual({ 1: 'accepted', 2: 'accepted' })
  expect(service.sent).toEqual(['1', '2', '1', '2'])
})

it('shows a failed message as sent once another tab has sent it', async () => {
  const first = await signedIn()
  service.answer = () => Promise.reject(refusal(404))
  await first.outbox.send('ada', bot('a'), message('1')).catch(() => {})
  const second = await signedIn()
  expect(second.states()).toEqual({ 1: 'failed' })
  service.answer = async () => {}
  await first.outbox.retry('1')
  await expect.poll(second.states).toEqual({ 1: 'accepted' })
  expect(service.sent).toEqual(['1', '1'])
})

it('shows nobody the messages of another user, and goes on with them at their next sign-in', async () => {
  const { outbox, states, accepted } = await signedIn()
  const gate = Promise.withResolvers<void>()
  service.answer = () => gate.promise
  const tried = outbox.send('ada', bot('a'), message('1'))
  const waiting = outbox.send('ada', bot('a'), message('2'))
  await expect.poll(() => service.sent).toEqual(['1'])

  const changed = expect(waiting).rejects.toThrow('Account changed')
  await outbox.setOwner('bob')
  await changed
  expect(states()).toEqual({})
  await expect(outbox.enqueue('ada', bot('a'), message('3'))).rejects.toThrow('Account changed')
  gate.resolve()
  expect(await tried).toMatchObject({ run_id: 'run of 1' })
  expect(accepted).not.toHaveBeenCalled()

  await outbox.setOwner('ada')
  await expect.poll(states).toEqual({ 2: 'accepted' })
  expect(service.sent).toEqual(['1', '2'])
})

it('shows nothing that was loaded for a user who has left, and loads again after a failure', async () => {
  await leaveWhileSending('1')
  const storage = browserOutboxStorage<OutboxEntry>(device)
  const late = Promise.withResolvers<void>()
  const load = vi.fn(storage.load).mockImplementationOnce(async (user) => {
    await late.promise
    return storage.load(user)
  })
  const { outbox, states } = openPage(service, device, { ...storage, load })
  const left = outbox.setOwner('ada')
  await outbox.setOwner('bob')
  late.resolve()
  await left
  expect(states()).toEqual({})

  load.mockRejectedValueOnce(new Error('Disk is full'))
  await expect(outbox.setOwner('ada')).rejects.toThrow('Disk is full')
  await expect(outbox.enqueue('ada', bot('a'), message('2'))).rejects.toThrow('Account changed')
  await outbox.setOwner('ada')
  expect(Object.keys(states())).toEqual(['1'])
})

it.each(['before', 'after'])('lists a message once that is stored %s its user is back', async (when) => {
  const storage = browserOutboxStorage<OutboxEntry>(device)
  const stored = Promise.withResolvers<void>()
  const confirmed = Promise.withResolvers<void>()
  const put = async (entry: OutboxEntry) => {
    if (when === 'before') await storage.put(entry)
    stored.resolve()
    await confirmed.promise
    if (when === 'after') await storage.put(entry)
  }
  const { outbox, states } = openPage(service, device, { ...storage, put })
  await outbox.setOwner('ada')
  const queued = outbox.enqueue('ada', bot('a'), message('1'))
  await stored.promise
  void outbox.setOwner(null)
  await outbox.setOwner('ada')
  confirmed.resolve()
  await queued
  await expect.poll(states).toEqual({ 1: 'accepted' })
  expect(outbox.getSnapshot()).toHaveLength(1)
  expect(service.sent).toEqual(['1'])
})

it('counts a message as delivered even if a listener throws or its record cannot be removed', async () => {
  const storage = browserOutboxStorage<OutboxEntry>(device)
  const report = vi.spyOn(globalThis, 'reportError').mockImplementation(() => {})
  const outbox = createMessageOutbox({
    storage: { ...storage, remove: () => Promise.reject(new Error('Disk is full')) },
    deliver: async () => 'answer',
    reconcile: async () => null,
    isReachable: () => true,
    clientContext,
    onAccepted: () => {
      throw new Error('Broken view')
    },
  })
  await outbox.setOwner('ada')
  expect(await outbox.send('ada', bot('a'), message('1'))).toBe('answer')
  expect(outbox.getSnapshot()).toMatchObject([{ state: 'accepted' }])
  expect(report).toHaveBeenCalledOnce()
})

it('lists a message before the device has it, keeps one whose files it can’t take, and gives it back', async () => {
  const { outbox, states } = await signedIn()
  const file = { name: 'Film.mov', mimeType: 'video/quicktime', size: 26 * 1024 * 1024, path: 'ada/film' }
  const queued = outbox.enqueue('ada', bot('a'), { ...message('1'), attachments: [file] })
  expect(states()).toEqual({ 1: 'new' })
  await expect(queued).rejects.toThrow('25 MB')
  expect(states()).toEqual({ 1: 'refused' })
  await expect(outbox.retry('1')).rejects.toThrow('25 MB')

  await outbox.enqueue('ada', bot('a'), message('2'))
  await expect.poll(states).toEqual({ 1: 'refused', 2: 'accepted' })
  outbox.discard('1')
  outbox.discard('2')
  expect(states()).toEqual({ 2: 'accepted' })
})

it('forgets for good, in every tab, what the service refuses when its writer takes it back', async () => {
  const { outbox, states } = await signedIn()
  service.answer = async () => Promise.reject(refusal(422))
  for (const id of ['1', '2']) await outbox.enqueue('ada', bot('a'), message(id))
  await expect.poll(states).toEqual({ 1: 'failed', 2: 'failed' })
  const otherTab = await signedIn()
  outbox.discard('1')
  expect(states()).toEqual({ 2: 'failed' })
  await expect.poll(otherTab.states).toEqual({ 2: 'failed' })
  expect((await signedIn()).states()).toEqual({ 2: 'failed' })
})

it('brings nothing back that is taken back while it looks for what other tabs have left', async () => {
  const storage = browserOutboxStorage<OutboxEntry>(device)
  const load = vi.fn(storage.load)
  const { outbox, states } = openPage(service, device, { ...storage, load })
  await outbox.setOwner('ada')
  service.answer = () => Promise.reject(refusal(422))
  await outbox.send('ada', bot('a'), message('1')).catch(() => {})
  const [read, late] = [Promise.withResolvers<void>(), Promise.withResolvers<void>()]
  load.mockImplementationOnce(async (user) => {
    const stored = await storage.load(user)
    read.resolve()
    await late.promise
    return stored
  })
  outbox.wake()
  await read.promise
  outbox.discard('1')
  late.resolve()
  await outbox.enqueue('ada', bot('a'), message('2'))
  expect(Object.keys(states())).toEqual(['2'])
})

it('tries nothing again that another tab took back', async () => {
  const { outbox } = await signedIn()
  const tried = Promise.withResolvers<void>()
  service.answer = () => Promise.reject(refusal(429))
  await outbox.enqueue('ada', bot('a'), message('1'))
  const busy = startService()
  busy.answer = async () => {
    tried.resolve()
    throw refusal(429)
  }
  const otherTab = openPage(busy, device)
  await otherTab.outbox.setOwner('ada')
  await tried.promise
  service.answer = () => Promise.reject(refusal(422))
  await outbox.send('ada', bot('a'), message('1')).catch(() => {})
  expect(otherTab.states()).toEqual({ 1: 'pending' })

  const changed = new Promise<void>((resolve) => otherTab.outbox.subscribe(resolve))
  outbox.discard('1')
  await changed
  expect(otherTab.states()).toEqual({})
})

it('tells when a message leaves, and that it hasn’t when the attempt fails', async () => {
  const { outbox } = await signedIn()
  const answer = Promise.withResolvers<void>()
  service.answer = () => answer.promise
  await outbox.enqueue('ada', bot('a'), message('1'))
  const hasLeft = () => Boolean(outbox.getSnapshot()[0]?.leftAt)
  expect(hasLeft()).toBe(false)
  await expect.poll(hasLeft).toBe(true)
  answer.reject(new Error('Network is down'))
  await expect.poll(hasLeft).toBe(false)
})

it('lets go of a message that it took for failed once the history has it, in every tab', async () => {
  service.answer = () => Promise.reject(refusal(404))
  const { outbox, states } = await signedIn()
  await outbox.send('ada', bot('a'), message('1')).catch(() => {})
  const otherTab = await signedIn()
  expect([states(), otherTab.states()]).toEqual([{ 1: 'failed' }, { 1: 'failed' }])
  outbox.reconcile(bot('a'), ['1'])
  expect(states()).toEqual({})
  await expect.poll(otherTab.states).toEqual({ 1: 'accepted' })
  expect((await signedIn()).states()).toEqual({})
})

it('shows a message that goes its own way until the history has it, and none that failed', async () => {
  const { outbox, states } = await signedIn()
  const asked = outbox.showWhile('ada', bot('a'), message('1'), async () => {})
  expect(states()).toEqual({ 1: 'new' })
  await asked
  expect(states()).toEqual({ 1: 'accepted' })
  const failed = outbox.showWhile('ada', bot('a'), message('2'), () => Promise.reject(new Error('No')))
  await expect(failed).rejects.toThrow('No')
  outbox.reconcile(bot('a'), ['1'])
  expect(states()).toEqual({})
  expect(service.sent).toEqual([])
})
