/*
 * Checks that control of a bot's browser is given back in the end, whatever fails or ends in
 * between. Each `start` stands for one page of the same account, with its own requests and its own
 * signal, while the record of taken browsers is shared through the device. The tests count connect
 * and disconnect requests and compare them with what `isTaken` says.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import { AnswerError } from '#common/answer-error.ts'
import { startAccount } from '#renderer/workspace.test-support.ts'
import { createBrowserControl } from './browser-control.ts'
import { controlledBrowsers } from './controlled-browsers.ts'

const connect = 'POST /bots/milo/computer/connect'
const disconnect = 'POST /computer/disconnect?bot_id=milo'
const refused = new Error('Out of order')

// The storage outlives a test, and a browser left taken in one would turn up as abandoned in the
// next.
beforeEach(() => localStorage.clear())

function start() {
  const started = startAccount()
  const { answers } = started
  answers[connect] = { generation: 'first' }
  const sendLast = vi.fn()
  const control = createBrowserControl(started.account, controlledBrowsers('ada'), sendLast)
  return { ...started, control, sendLast }
}

test('control that can’t be given back is owed until the service takes it', async () => {
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] })
  const { answers, control, countOf } = start()
  expect(await control.take('milo')).toBe('first')
  answers[disconnect] = refused
  await expect(control.release('milo')).rejects.toThrow('Out of order')
  // The failed release has set a timer; its try makes the second request and fails as well, so the
  // browser stays taken and owed.
  await vi.advanceTimersByTimeAsync(1_000)
  expect(countOf(disconnect)).toBe(2)
  expect(control.isTaken('milo')).toBe(true)

  answers[disconnect] = {}
  // No need to wait for the next try.
  dispatchEvent(new Event('online'))
  await vi.advanceTimersByTimeAsync(0)
  expect(control.isTaken('milo')).toBe(false)
  await vi.advanceTimersByTimeAsync(60_000)
  await control.release('milo')
  expect(countOf(disconnect)).toBe(3)
  vi.useRealTimers()
})

test('a bot that has been deleted is owed nothing', async () => {
  const { answers, control } = start()
  await control.take('milo')
  // A 404 settles the debt: `release` resolves instead of throwing, and the device's record goes
  // too.
  answers[disconnect] = new AnswerError('Bot not found', 404)
  await control.release('milo')
  expect(control.isTaken('milo')).toBe(false)
  expect(await controlledBrowsers('ada').abandoned()).toEqual([])
})

test('a lost answer to taking control may mean that it was taken: it is given back', async () => {
  const { answers, control, countOf } = start()
  answers[connect] = refused
  await expect(control.take('milo')).rejects.toThrow('Out of order')
  // `take` marks the browser before it asks, so after the failure there is something to release.
  // That release waits for its turn behind the failed request.
  await expect.poll(() => control.isTaken('milo')).toBe(false)
  expect(countOf(disconnect)).toBe(1)
})

test('a page that ends gives back what it has, with a request that its end doesn’t cut off', async () => {
  const { control, sendLast } = start()
  dispatchEvent(new Event('pagehide'))
  // Nothing is taken yet, so there is nothing to give back.
  expect(sendLast).not.toHaveBeenCalled()
  await control.take('milo')
  dispatchEvent(new Event('pagehide'))
  expect(sendLast).toHaveBeenCalledExactlyOnceWith('/computer/disconnect?bot_id=milo')
})

test('whoever takes control again while it is being given back has it in the end', async () => {
  const { answers, control, requests } = start()
  await control.take('milo')
  const released = Promise.withResolvers<object>()
  answers[disconnect] = () => released.promise
  const release = control.release('milo')
  // Waits behind the release, which is still unanswered. Sent at once, it could be undone by the
  // disconnect before it.
  const again = control.take('milo')
  released.resolve({})
  await Promise.all([release, again])
  expect(requests).toEqual([connect, disconnect, connect])
  expect(control.isTaken('milo')).toBe(true)
})

test('what a page left taken is given back by the next one, but not what another page still uses', async () => {
  const first = start()
  await first.control.take('milo')
  const beside = start()
  // The first page hasn't ended, so its browser doesn't count as abandoned.
  await beside.control.releaseAbandoned()
  expect(beside.requests).toEqual([])

  first.end()
  const next = start()
  // Asking repeatedly still makes one request: releases for a bot run in turn, and a later one
  // finds nothing taken.
  await expect
    .poll(async () => {
      await next.control.releaseAbandoned()
      return next.countOf(disconnect)
    })
    .toBe(1)
  await expect.poll(() => next.control.isTaken('milo')).toBe(false)
  await start().control.releaseAbandoned()
  expect(next.requests).toEqual([disconnect])
})

test.each([
  ['the same browser comes back', 'first', 1],
  ['it begins anew, where nobody has control', 'second', 0],
])('after a break, when %s', async (_, generation, releases) => {
  const { control, countOf } = start()
  await control.take('milo')
  // `take` was given "first". The same generation still has the user in control and needs a
  // disconnect; with "second" the control is gone already, so it is forgotten without a request.
  control.settle('milo', generation)
  await expect.poll(() => control.isTaken('milo')).toBe(false)
  expect(countOf(disconnect)).toBe(releases)
})
