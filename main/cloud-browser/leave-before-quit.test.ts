/*
 * Plays a quit against fake emitters and a clock moved by hand. The fake `quit` emits
 * 'before-quit' itself, so the delayed second quit runs through the same handler as the first.
 */
import { EventEmitter } from 'node:events'
import { expect, test, vi } from 'vitest'
import { createPlayedClock } from '../played-clock.test-support.ts'
import { leaveBeforeQuit } from './leave-before-quit.ts'

test.each([
  ['leaves a controlled browser first', { isControlled: true, isUpdate: false }, true],
  ['waits for nothing when none is controlled', { isControlled: false, isUpdate: false }, false],
  ['waits for nothing when an update restarts the app', { isControlled: true, isUpdate: true }, false],
])('quitting %s', (_, { isControlled, isUpdate }, waits) => {
  const preventDefault = vi.fn()
  // `app` is read when `quit` runs, by which time the next line has defined it.
  const quit = vi.fn(() => app.emit('before-quit', { preventDefault }))
  const app = Object.assign(new EventEmitter(), { quit })
  const autoUpdater = new EventEmitter()
  const clock = createPlayedClock()
  const window = { close: vi.fn() }
  leaveBeforeQuit({ app, autoUpdater } as never, clock, () => (isControlled ? (window as never) : undefined))
  if (isUpdate) autoUpdater.emit('before-quit-for-update')
  app.quit()
  // Well past the 1,000 ms that a held quit waits: the test's call and the timer's then make two.
  clock.pass(60_000)
  // The second time the app ends, whatever has become of the browser.
  expect([preventDefault, window.close].map(({ mock }) => mock.calls.length)).toEqual(waits ? [1, 1] : [0, 0])
  expect(quit).toHaveBeenCalledTimes(waits ? 2 : 1)
})
