/*
 * Drives conversation histories with a working chat cache and an API whose requests wait until the
 * test answers or fails them. That makes the order of events exact: a conversation can be left,
 * changed or cleared while a request is on its way. Messages are numbered, so a shown page can be
 * told by its first and last number. Two set-ups with the same database act like a page before and
 * after a reload: memory starts empty, the device's records remain.
 */
import { expect, it, vi } from 'vitest'
import type { ChatMessage, ChatPage } from '#common/records/chat-message.ts'
import { createCachedRecords } from '../cached-records.ts'
import { createChatCache } from './chat-cache.ts'
import { createConversationHistory } from './conversation-history.ts'

/** Message number `count` is the one written in minute `count`. */
const message = (count: number, content = ''): ChatMessage => ({
  id: `m${String(count).padStart(3, '0')}`,
  role: 'user',
  kind: 'text',
  content,
  created_at: new Date(count * 60_000).toISOString(),
  data: {},
})
/**
 * Both ends are included, so 1 to 0 gives an empty list.
 */
const messages = (from: number, to: number) =>
  Array.from({ length: to - from + 1 }, (_, index) => message(from + index))
const page = (from: number, to: number, has_more = true): ChatPage => ({
  messages: messages(from, to),
  has_more,
})

/** What a history shows, as numbers of its first and last message. */
function shown({ store }: ReturnType<typeof createConversationHistory>) {
  const { page } = store.getState()
  const count = (message?: ChatMessage) => message && Number(message.id.slice(1))
  return [count(page.messages[0]), count(page.messages.at(-1)), page.has_more]
}

function setUp(database = crypto.randomUUID()) {
  const cache = createChatCache({ records: createCachedRecords({ database, store: 'chats', limit: 30 }) })
  // In the order of sending, so a test can answer an earlier request after a later one.
  const answers: { path: string; answer: (answer: unknown) => void; fail: () => void }[] = []
  const api = <Answer>(path: string) =>
    new Promise<Answer>((resolve, reject) =>
      answers.push({
        path,
        answer: (answer) => resolve(answer as Answer),
        fail: () => reject(new Error('offline')),
      }),
    )
  const open = (bot: string, target?: string, left?: ChatPage) => {
    // The bot also serves as the cache key, which is why tests can look up `a` in the cache
    // directly.
    const history = createConversationHistory({ bot, key: bot, target, left, api, cache, beforeOlder() {} })
    return { ...history, close: history.open() }
  }
  /** Answers the request sent last. */
  async function read(work: Promise<unknown>, answer: unknown) {
    // `work` has already sent its request when it gets here, as the histories call the API before
    // they first wait. If another request was sent since, the test must pick from `answers`
    // itself.
    answers.at(-1)?.answer(answer)
    await work
  }
  return { cache, answers, open, read, database }
}

// Each case starts with 10 to 99 shown and nothing older left. 60 to 109 shares messages with
// these, so 10 to 59 stay in front and `has_more` stays false; 200 to 249 shares none and replaces
// them. A plain list has no `has_more` and is taken to have more from 50 messages on, so 49 mean
// the end.
it.each([
  { name: 'keeps older pages it meets', newest: page(60, 109), shows: [10, 109, false] },
  { name: 'drops older pages it does not meet', newest: page(200, 249), shows: [200, 249, true] },
  { name: 'is all there is', newest: page(60, 61, false), shows: [60, 61, false] },
  { name: 'is empty', newest: page(1, 0, true), shows: [undefined, undefined, true] },
  { name: 'is a full plain list', newest: messages(200, 249), shows: [200, 249, true] },
  { name: 'is a short plain list', newest: messages(200, 248), shows: [200, 248, false] },
])('shows a newest page that $name', async ({ newest, shows }) => {
  const { open, read, answers } = setUp()
  const history = open('a')
  await read(history.refresh(), page(50, 99))
  await read(history.loadOlder(), page(10, 49, false))
  expect(answers.at(-1)?.path).toBe('/bots/a/messages?page=true&limit=50&before=m050')
  expect(shown(history)).toEqual([10, 99, false])
  await read(history.refresh(), newest)
  expect(shown(history)).toEqual(shows)
})

it('fills the gaps of messages that come with nulls', async () => {
  const { open, read } = setUp()
  const history = open('a')
  const gaps = { content: null, data: null }
  // Once through `refresh` and once through `loadOlder`, since each fills the gaps on its own
  // path.
  await read(history.refresh(), { messages: [{ ...message(2), ...gaps }], has_more: true })
  await read(history.loadOlder(), { messages: [{ ...message(1), ...gaps }], has_more: false })
  expect(history.store.getState().page.messages).toEqual(messages(1, 2))
})

it('shows a conversation from memory at once, and from the device after a reload', async () => {
  const first = setUp()
  const history = first.open('a')
  await first.read(history.refresh(), page(50, 99))
  await first.read(history.loadOlder(), page(1, 49, false))
  history.updateMessage(message(99, 'edited'))
  // The change writes all 99 shown messages, but the cache keeps the last 50. `has_more` turns
  // true because 1 to 49 are left out.
  expect(first.cache.peek('a')).toEqual({
    messages: [...messages(50, 98), message(99, 'edited')],
    has_more: true,
  })
  expect(first.open('a').store.getState()).toMatchObject({ isReady: true, page: first.cache.peek('a') })

  const { open, answers, cache, read } = setUp(first.database)
  const reloaded = open('a')
  const refreshed = reloaded.refresh()
  // Memory is empty here, so the page has to come from the device while the request is still
  // unanswered.
  expect(reloaded.store.getState().isReady).toBe(false)
  await expect.poll(() => shown(reloaded)).toEqual([50, 99, true])
  expect(answers).toHaveLength(1)
  await read(refreshed, page(51, 100))
  expect(shown(reloaded)).toEqual([50, 100, true])

  const prepared = setUp(first.database)
  await prepared.cache.prepare('a')
  // Starts at 51, not 50: a refresh caches what the service sent, without the older messages
  // joined to it on screen.
  expect(shown(prepared.open('a'))).toEqual([51, 100, true])

  const late = setUp(first.database).cache
  const preparing = late.prepare('a')
  // Clearing starts while `prepare` is still reading. The count of clearings has then changed, so
  // the page it read isn't put back into memory.
  await Promise.all([preparing, late.clearOwner('a'), cache.clearOwner('a')])
  expect([late.peek('a'), cache.peek('a'), await cache.read('a')]).toEqual([undefined, undefined, undefined])
})

it('never shows a cached page over one that the service has sent', async () => {
  const { cache, open, read } = setUp()
  const stored = Promise.withResolvers<ChatPage>()
  // Holds the device's answer back until the service has answered, the order in which an old page
  // could cover a new one.
  vi.spyOn(cache, 'read').mockReturnValue(stored.promise)
  const history = open('a')
  await read(history.refresh(), page(5, 6, false))
  stored.resolve(page(1, 2))
  await stored.promise
  expect(shown(history)).toEqual([5, 6, false])
})

it('opens with the older messages that its reader had before, if the newest still meet them', async () => {
  const { cache, open } = setUp()
  await cache.write('a', page(60, 109))
  // 10 to 99 meets the cached 60 to 109, so 10 to 59 are put before it. 1 to 50 below doesn't, and
  // joining them would hide the gap from 51 to 59.
  expect(shown(open('a', undefined, page(10, 99)))).toEqual([10, 109, true])
  expect(shown(open('a', undefined, page(1, 50, false)))).toEqual([60, 109, true])
})

it('drops what arrives for a conversation that was left, also when it is open again', async () => {
  const { cache, answers, open } = setUp()
  const left = open('a')
  const refreshed = left.refresh()
  left.close()
  const again = open('a')
  // Answers the request of the history that was left. Opening `a` again made a second history with
  // its own state, so the first one stays ended and writes neither to its store nor to the cache.
  answers[0]?.answer(page(1, 2))
  expect(await refreshed).toBeUndefined()
  expect(shown(again)).toEqual([undefined, undefined, false])
  expect(cache.peek('a')).toBeUndefined()
})

it('changes a message also after its conversation was left, for when that opens again', async () => {
  const { open, read } = setUp()
  const history = open('a')
  await read(history.refresh(), page(1, 2))
  history.updateMessage(message(2, 'with a reaction'))
  history.close()
  // After closing, the change goes to the cached page instead of the store, and the next opening
  // starts from there.
  history.updateMessage(message(2))
  expect(open('a').store.getState().page).toEqual(page(1, 2))
})

it('keeps what was changed while the newest messages were on their way', async () => {
  const { cache, open, read } = setUp()
  const history = open('a')
  await read(history.refresh(), page(1, 2))
  const refreshed = history.refresh()
  history.updateMessage(message(2, 'with a reaction'))
  // The answer holds message 2 without the reaction, but the change was noted after the request
  // began and wins, on screen and in the cache.
  await read(refreshed, page(1, 3))
  const shown = { messages: [message(1), message(2, 'with a reaction'), message(3)], has_more: true }
  expect([history.store.getState().page, cache.peek('a')]).toEqual([shown, shown])
  // A new refresh forgets the noted changes, so this time the service's message 2 is shown.
  await read(history.refresh(), page(1, 3))
  expect(history.store.getState().page).toEqual(page(1, 3))
})

it('shows the messages around a target without touching the cache', async () => {
  const { cache, answers, open, read } = setUp()
  await cache.write('a', page(90, 99))
  // The question mark shows that the target is encoded; unencoded it would go into the query as it
  // is.
  const history = open('a', 'm?5')
  expect(shown(history)).toEqual([undefined, undefined, false])
  await read(history.refresh(), messages(3, 7))
  expect(answers.at(-1)?.path).toBe('/bots/a/messages?around=m%3F5')
  history.updateMessage(message(5, 'edited'))
  // Five messages are fewer than a page, yet `has_more` is true: around a target a short list
  // doesn't prove that nothing older exists.
  expect(shown(history)).toEqual([3, 7, true])
  expect(cache.peek('a')).toEqual(page(90, 99))
})

it('goes on below a target down to the newest messages, and keeps them while the target is read again', async () => {
  const { answers, cache, open, read } = setUp()
  const history = open('a', 'm100')
  await read(history.refresh(), messages(75, 124))
  await read(history.loadNewer(), messages(99, 148))
  expect(answers.at(-1)?.path).toBe('/bots/a/messages?around=m124')
  // This answer ends at 124 again. As there is a target, the shown 125 to 148 are kept after it.
  await read(history.refresh(), messages(75, 124))
  expect(shown(history)).toEqual([75, 148, true])

  const failing = history.loadNewer()
  answers.at(-1)?.fail()
  // `loadNewer` swallows the failure and lets go of its lock, so the next call can send a request.
  await failing
  expect(history.store.getState().isTargetOver).toBe(false)
  // The answer again ends with 148, so nothing lies below. The joined 75 to 148 goes to the cache,
  // which keeps its last 50, 99 to 148.
  await read(history.loadNewer(), messages(123, 148))
  expect(history.store.getState().isTargetOver).toBe(true)
  expect(cache.peek('a')).toEqual(page(99, 148))
})

it('loads one older page at a time, and drops it when its place is gone', async () => {
  const { answers, open, read } = setUp()
  const history = open('a')
  await read(history.refresh(), page(50, 99))
  const older = history.loadOlder()
  await history.loadOlder()
  // One for the refresh and one for older messages: the second `loadOlder` returned without a
  // request.
  expect(answers).toHaveLength(2)
  await read(history.refresh(), page(200, 249))
  // These belong before message 50, but the list now starts at 200, so they are dropped.
  answers[1]?.answer(page(1, 49))
  await older
  expect(shown(history)).toEqual([200, 249, true])

  const failing = history.loadOlder()
  answers.at(-1)?.fail()
  await failing
  expect(history.store.getState()).toMatchObject({
    loadingOlder: false,
    historyError: 'Could not load older messages. Try again.',
  })
  const retried = history.loadOlder()
  expect(history.store.getState()).toMatchObject({ loadingOlder: true, historyError: '' })
  // Message 200 is in the answer and on screen; it is taken once.
  await read(retried, page(150, 200))
  expect(shown(history)).toEqual([150, 249, true])
})

it('tells of a first read that failed or made no sense, and waits no longer', async () => {
  const { answers, open, read } = setUp()
  const history = open('a')
  const refreshed = history.refresh()
  answers[0]?.fail()
  await expect(refreshed).rejects.toThrow('offline')
  expect(history.store.getState()).toMatchObject({ isReady: true, readError: new Error('offline') })
  const retried = history.refresh()
  expect(history.store.getState()).toMatchObject({ isReady: true, readError: undefined, isRetrying: true })
  // An answer that is neither a list nor a page with `messages` throws while it is read, and so
  // counts as a failed read.
  await expect(read(retried, { detail: 'Hello' })).rejects.toThrow()
  expect(history.store.getState()).toMatchObject({
    isReady: true,
    readError: expect.any(Error),
    isRetrying: false,
  })
})

it('remembers the conversations written last', async () => {
  const { cache } = setUp()
  for (let bot = 0; bot < 30; bot += 1) void cache.write(`bot-${bot}`, page(1, 1))
  // Writing `bot-0` again moves it to the end, so the 31st conversation pushes out `bot-1`
  // instead.
  void cache.write('bot-0', page(1, 2))
  await cache.write('bot-30', page(1, 70, false))
  expect(['bot-0', 'bot-1', 'bot-2'].map((key) => Boolean(cache.peek(key)))).toEqual([true, false, true])
  expect(await cache.read('bot-1')).toBeUndefined()
  expect(cache.peek('bot-30')).toEqual(page(21, 70, true))
})
