/*
 * Runs the real server on the loopback address and calls it as a browser would, while expiry
 * follows a clock moved by hand. What the callback receives shows which returns were accepted.
 */
import { request } from 'node:http'
import { expect, onTestFinished, test, vi } from 'vitest'
import { ConnectorReturn } from './connector-return.ts'
import { createPlayedClock } from './played-clock.test-support.ts'

function startReturns() {
  const returned = vi.fn()
  const clock = createPlayedClock()
  const returns = new ConnectorReturn(returned, 'data:image/png;base64,', clock)
  onTestFinished(() => returns.close())
  return { returns, returned, clock }
}

const bot = '0a1b2c3d-0000-4000-8000-00000000000a'

// Both starts run at once, before any server listens, so they have to share the one that is being
// started.
test('two connections share a server; each way back works once', async () => {
  const { returns, returned } = startReturns()
  const [first, second] = await Promise.all([
    returns.start('gmail', bot),
    returns.start('google-calendar', undefined, 'meetings'),
  ])
  expect(new URL(first).port).toBe(new URL(second).port)
  const answer = await fetch(`${first}&status=success`)
  expect([answer.status, await answer.text()]).toEqual([
    200,
    expect.stringContaining('Connection successful'),
  ])
  // A status other than success still counts as a return: the callback runs, and just the wording
  // of the page differs.
  expect(await (await fetch(`${second}&status=denied`)).text()).toContain('check your connection')
  expect(returned.mock.calls).toEqual([
    ['gmail', bot, undefined],
    ['google-calendar', undefined, 'meetings'],
  ])
  // The state was used up by the first visit, so the same address now gets 400.
  const again = await fetch(first)
  expect([again.status, await again.text()]).toEqual([400, expect.stringContaining('This link has expired')])
  expect(returned).toHaveBeenCalledTimes(2)
})

test('another method, path or host, and a return after ten minutes, are refused', async () => {
  const { returns, returned, clock } = startReturns()
  const address = await returns.start('gmail')
  const askedAs = (host: string) =>
    new Promise((resolve) => {
      // The connection still goes to the address itself; just the Host header names another host.
      request(address, { headers: { host } }, ({ statusCode }) => resolve(statusCode)).end()
    })
  // None of these refusals uses up the state, so the last request below is refused for its age
  // alone.
  expect([
    (await fetch(address, { method: 'POST' })).status,
    (await fetch(address, { method: 'HEAD' })).status,
    (await fetch(address.replace('?', '/?'))).status,
    await askedAs(new URL(address).host.replace('127.0.0.1', 'localhost')),
  ]).toEqual([400, 400, 400, 400])
  // Exactly the time allowed: an entry whose end equals the present moment has already expired.
  clock.pass(10 * 60_000)
  expect((await fetch(address)).status).toBe(400)
  expect(returned).not.toHaveBeenCalled()
})

// Each row breaks one rule: a capital letter, 101 characters where 100 are allowed, an id of 35
// characters instead of 36, an unknown destination.
test.each([
  [['Gmail'], 'Invalid app'],
  [['a'.repeat(101)], 'Invalid app'],
  [['gmail', bot.slice(1)], 'Invalid conversation'],
  [['gmail', bot, 'settings'], 'Invalid destination'],
])('%j is no app to connect', async (given, problem) => {
  await expect(startReturns().returns.start(...(given as [string]))).rejects.toThrow(problem)
})
