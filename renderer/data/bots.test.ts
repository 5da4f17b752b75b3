/*
 * Checks the bots' store against a workspace whose service is a table of answers, keyed by method
 * and path, and whose device memory can be passed in. An answer may be a value, an error to throw,
 * or a function that runs while the request is out, which lets a test change the store in the
 * middle of a refresh. The last two tests call the pure list functions directly.
 */
import { describe, expect, onTestFinished, test, vi } from 'vitest'
import type { Bot } from '#common/records/bot.ts'
import { testBot as bot, startWorkspace } from '#renderer/workspace.test-support.ts'
import { findMainBot, mergeBots } from './bots.ts'
import { publishEvent } from './events/event-bus.ts'
import { watchEvents } from './events.ts'

test('what is asked for during a refresh becomes one follow-up', async () => {
  const { bots, requests } = startWorkspace()
  const running = bots.refresh()
  // Both calls return at once, since a refresh is running. Their ids gather in one set, so "a" is
  // asked for once, and in the order of first mention.
  void bots.refresh(['a'])
  void bots.refresh(['b', 'a'])
  await running
  await expect.poll(() => requests.at(-1)).toBe('GET /bots?ids=a,b')
})

test('a bot that was made, marked or deleted while an older list was on its way stays so', async () => {
  const { bots, answers } = startWorkspace()
  answers['GET /bots'] = () => {
    // Runs after the refresh has emptied its notes on local changes and before its answer is used,
    // so all three changes count as newer than the list returned here.
    bots.add(bot('new'))
    // The change is noted by id even for a bot that the store doesn't list yet, and is laid over
    // the answer later.
    for (const id of ['new', 'penny']) bots.change(id, { unread: 1 })
    bots.change('rex', null)
    return [bot('penny'), bot('rex')]
  }
  await bots.refresh()
  expect(bots.get().list).toMatchObject([
    { id: 'penny', unread: 1 },
    { id: 'new', unread: 1 },
  ])
})

test('a list that can’t be read is asked for again until it is there, and then all else is read anew', async () => {
  // Set before the workspace starts, so that the wait between tries runs on fake time.
  vi.useFakeTimers()
  const heard = vi.fn()
  onTestFinished(watchEvents(heard))
  const { bots, answers } = startWorkspace()
  answers['GET /bots'] = new Error('Out of order')
  await expect(bots.refresh()).rejects.toThrow('Out of order')
  await vi.advanceTimersByTimeAsync(2_000)
  // Failed tries tell nobody; only the first full list after a failure publishes null.
  expect(heard).not.toHaveBeenCalled()
  answers['GET /bots'] = [bot('penny')]
  await vi.advanceTimersByTimeAsync(60_000)
  vi.useRealTimers()
  expect(bots.get().list).toHaveLength(1)
  expect(heard.mock.calls).toEqual([[null]])

  answers['GET /bots'] = new Error('Out of order')
  await expect(bots.refresh()).rejects.toThrow('Out of order')
  // Whoever tells that the service is back needn't hear it again.
  publishEvent(null)
  answers['GET /bots'] = []
  await bots.refresh()
  expect(heard.mock.calls).toEqual([[null], [null]])
})

test('one bot’s news after a list that couldn’t be read bring all bots', async () => {
  const { bots, answers } = startWorkspace()
  answers['GET /bots'] = new Error('Out of order')
  await expect(bots.refresh()).rejects.toThrow('Out of order')
  answers['GET /bots'] = [bot('penny'), bot('rex')]
  // Would leave one bot in the list if it were used. As no full list has been loaded, the ids are
  // dropped and all bots are read.
  answers['GET /bots?ids=rex'] = [bot('rex')]
  await bots.refresh(['rex'])
  expect(bots.get().list).toHaveLength(2)
})

describe('the list from before a reload', () => {
  const remembered = async () => [bot('penny'), bot('rex')]

  test('shows with the workspace, before the service answers', async () => {
    const { bots, answers, writeBotList } = startWorkspace({ remembered })
    const list = Promise.withResolvers<Bot[]>()
    answers['GET /bots'] = () => list.promise
    const refreshed = bots.refresh()
    await expect.poll(() => bots.get().isReady).toBe(true)
    // Loaded but not complete: the remembered list is shown, while the service's own is still held
    // back.
    expect(bots.get()).toMatchObject({ isLoaded: true, isComplete: false, list: [{ id: 'penny' }, {}] })
    list.resolve([bot('rex')])
    await refreshed
    // Penny goes, because the full answer replaces the remembered list and keeps only bots made
    // during the refresh.
    expect(bots.get()).toMatchObject({ isComplete: true, list: [{ id: 'rex' }] })
    expect(writeBotList).toHaveBeenCalledWith('ada', [bot('rex')])
  })

  test('has the bots that were refreshed alone', async () => {
    const { bots, answers, writeBotList } = startWorkspace()
    answers['GET /bots'] = [bot('penny'), bot('rex')]
    await bots.refresh()
    const changed = bot('rex', { updated_at: '5' })
    answers['GET /bots?ids=rex'] = [changed]
    await bots.refresh(['rex'])
    // The whole merged list is written, not just the answer, with rex first for its later
    // `updated_at`.
    expect(writeBotList).toHaveBeenLastCalledWith('ada', [changed, bot('penny')])
  })

  test.each(['has left', 'signs out'])('shows to nobody once its owner %s', async (state) => {
    const late = Promise.withResolvers<Bot[]>()
    const { bots, answers, end } = startWorkspace({ remembered: () => late.promise })
    // Never answers, so only the remembered list could put a bot on show.
    answers['GET /bots'] = () => new Promise(() => {})
    void bots.refresh()
    // Ready although the device hasn't answered: the refresh doesn't wait for it.
    await expect.poll(() => bots.get().isReady).toBe(true)
    if (state === 'has left') end()
    else bots.setLeaving(true)
    late.resolve([bot('penny')])
    // A timer runs after the pending promise callbacks, so the late list has had its chance to
    // show.
    await new Promise((resolve) => setTimeout(resolve))
    expect(bots.get().list).toEqual([])
  })
})

test('refreshed bots take their place', () => {
  const list = [
    bot('pinned', { pinned: true }),
    bot('a', { updated_at: '3' }),
    bot('gone'),
    bot('b', { updated_at: '1' }),
  ]
  // "gone" was asked for but not answered, so it leaves the list. "b" moves from '1' to '5' and
  // passes "a" at '3', while the pinned bot stays first whatever its time.
  const merged = mergeBots(
    list,
    ['b', 'gone', 'pinned'],
    [bot('pinned', { pinned: true }), bot('b', { updated_at: '5' })],
  )
  expect(merged.map(({ id }) => id)).toEqual(['pinned', 'b', 'a'])
})

test('the main bot is the one so named, else the oldest that shows', () => {
  const list = [
    bot('young', { created_at: '2' }),
    bot('old', { created_at: '1' }),
    bot('hidden', { name: 'Korvel', hidden: true }),
  ]
  // The hidden bot has the right name but is passed over, so the earliest `created_at` decides.
  expect(findMainBot(list)?.id).toBe('old')
  // The name is compared without regard to case and wins over age, even with the latest
  // `created_at`.
  expect(findMainBot([...list, bot('named', { name: 'KORVEL', created_at: '9' })])?.id).toBe('named')
  expect(findMainBot([])).toBeUndefined()
})
