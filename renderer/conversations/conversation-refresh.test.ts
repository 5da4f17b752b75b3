/*
 * Tests how refreshes of the selected bot overlap, fail and follow one another, and which parts a
 * batch of live events asks for. Each refresh test starts its own workspace, sets answers by
 * request path, and overlaps calls by answering late or by not awaiting them. An answer is looked
 * at when its request is made, so replacing one affects later requests only.
 */
import { expect, test, vi } from 'vitest'
import { startWorkspace } from '#renderer/workspace.test-support.ts'
import { chatRefreshKind } from './conversation-refresh.ts'
import { affectedBots } from './follow-service.ts'

test('superseded answers change nothing; memory jobs are never listed', async () => {
  const { app, conversations, answers } = startWorkspace()
  // The user moves on to b while the runs of a are still being read. The refresh of b takes over
  // the flight, so the one of a finds itself superseded and drops its answer.
  answers['GET /bots/a/runs'] = async () => {
    app.set({ selected: 'b' })
    await conversations.refreshBot('b')
    return [{ id: 'run of a' }]
  }
  answers['GET /bots/b/runs'] = [{ id: 'run of b' }]
  answers['GET /bots/b/jobs'] = [
    { id: '1', trigger: 'memory' },
    { id: '2', trigger: 'event' },
  ]
  app.set({ selected: 'a' })
  await conversations.refreshBot('a')
  expect(conversations.get()).toMatchObject({ runs: [{ id: 'run of b' }], jobs: [{ id: '2' }] })
})

// A follow-up may be narrower than all only if the running refresh already covers the rest: chat
// asked during all reads just runs, but chat asked during jobs reads both.
test.each([
  { running: 'jobs', asked: ['chat'], follows: ['runs', 'jobs'] },
  { running: 'all', asked: ['chat'], follows: ['runs'] },
  { running: 'all', asked: ['chat', 'jobs'], follows: ['runs', 'jobs'] },
  { running: 'chat', asked: ['chat', 'chat'], follows: ['runs'] },
] as const)('$asked during a refresh of $running give one that reads $follows', async (given) => {
  const { app, conversations, requests } = startWorkspace()
  app.set({ selected: 'a' })
  const running = conversations.refreshBot('a', given.running)
  for (const kind of given.asked) void conversations.refreshBot('a', kind)
  // The running refresh made its requests before its first await, so clearing here leaves only
  // those of the follow-up. That one starts before the awaited promise settles.
  requests.length = 0
  await running
  expect(requests).toEqual(given.follows.map((part) => `GET /bots/a/${part}`))
})

test('jobs that were asked for after a change stay, whatever older answer comes later', async () => {
  const { app, conversations, answers } = startWorkspace()
  // Holds back the list numbered 1 until list 2 is shown; when it arrives at last, its lower
  // number keeps it out.
  const older = Promise.withResolvers<object[]>()
  app.set({ selected: 'a' })
  answers['GET /bots/a/jobs'] = () => older.promise
  const refreshing = conversations.refreshBot('a')
  answers['GET /bots/a/jobs'] = [{ id: 'job', enabled: false }]
  expect(await conversations.refreshJobs('a')).toMatchObject([{ enabled: false }])
  older.resolve([{ id: 'job', enabled: true }])
  await refreshing
  expect(conversations.get().jobs).toMatchObject([{ enabled: false }])
})

test('a conversation that can’t be read is read again until it is there, and the failure is told once', async () => {
  vi.useFakeTimers()
  const { app, answers, conversations, showError } = startWorkspace()
  app.set({ selected: 'penny' })
  answers['GET /bots/penny/jobs'] = new Error('Out of order')
  const read = vi.fn(async () => [])
  let isMissing = false
  conversations.openConversation('penny', { refresh: read, isMissing: () => isMissing })
  await vi.advanceTimersByTimeAsync(2_000)
  // With the messages missing, refreshBot resolves although the jobs still fail; otherwise the
  // next line would throw.
  isMissing = true
  await conversations.refreshBot('penny') // The screen tells this one.
  answers['GET /bots/penny/jobs'] = [{ id: 'job' }]
  await vi.advanceTimersByTimeAsync(60_000)
  vi.useRealTimers()
  expect(conversations.get().jobs).toHaveLength(1)
  // Four reads: the opening, a retry within the first two seconds, the explicit refresh, and the
  // retry that succeeds and ends the retrying. Only the opening reports its failure.
  expect(read).toHaveBeenCalledTimes(4)
  expect(showError).toHaveBeenCalledOnce()
})

test('live events ask for no more than they concern', () => {
  const event = (event_type: string, fields = {}) =>
    ({ event_type, operation: 'INSERT', bot_id: 'a', ...fields }) as never
  expect(chatRefreshKind([event('messages'), event('runs'), event('exchanges')])).toBe('chat')
  expect(chatRefreshKind([event('jobs'), event('connectors')])).toBe('jobs')
  expect(chatRefreshKind([event('jobs'), event('runs')])).toBe('all')
  expect(chatRefreshKind(null)).toBe('all')
  expect(affectedBots([event('exchanges', { peer_bot_id: 'b' }), event('messages')])).toEqual(['a', 'b'])
  // Null stands for a batch that can't be narrowed to certain bots, here a deleted bot or an event
  // without a bot id.
  expect(affectedBots([event('bots', { operation: 'DELETE' })])).toBeNull()
  expect(affectedBots([event('messages', { bot_id: null })])).toBeNull()
})
