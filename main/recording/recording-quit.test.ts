/*
 * Checks when `holdQuit` lets an app end, using an event emitter in the app's place and a
 * pretended recorder. Each test registers the handlers first, then sends the events that Electron
 * would, and reads from `hasEnded` whether the last quit went through. Where the end is held back,
 * `holdQuit` itself calls `quit` again later, so those tests poll for it.
 */
import { EventEmitter } from 'node:events'
import { expect, test, vi } from 'vitest'
import { hold, pretendRecording } from './pretended-recording.test-support.ts'
import { holdQuit } from './recording-quit.ts'

/** An app that ends when nobody holds it back. */
function createApp() {
  const app = Object.assign(new EventEmitter(), {
    hasEnded: false,
    relaunch: vi.fn(),
    quit() {
      // Handlers run synchronously inside `emit`, so whether one of them held the event is known
      // on the next line.
      const event = { preventDefault: () => Object.assign(event, { isHeld: true }), isHeld: false }
      app.emit('before-quit', event)
      app.hasEnded = !event.isHeld
    },
  })
  return app
}

test('the app ends at once when nothing is recorded', async () => {
  const { controller } = await pretendRecording()
  const app = createApp()
  const end = vi.fn()
  const { isQuitting } = holdQuit({ app: app as never, controller, tell() {}, end })
  expect(isQuitting()).toBe(false)
  app.quit()
  expect([app.hasEnded, isQuitting()]).toEqual([true, true])
  expect(end).toHaveBeenCalledTimes(1)
})

test('Windows shuts down only when the recording is safe', async () => {
  const { controller, kept } = await pretendRecording()
  const app = createApp()
  holdQuit({ app: app as never, controller, tell() {}, end() {} })
  const window = new EventEmitter()
  // The window has to be announced first, because `holdQuit` attaches its session handler on this
  // event.
  app.emit('browser-window-created', {}, window)
  const preventDefault = vi.fn()
  window.emit('query-session-end', { preventDefault })
  expect(preventDefault).not.toHaveBeenCalled()
  await controller.start()
  window.emit('query-session-end', { preventDefault })
  expect(preventDefault).toHaveBeenCalled()
  // Nobody in the test calls `quit`: the session handler does, and once more after the shutdown
  // has finished.
  await expect.poll(() => app.hasEnded).toBe(true)
  expect(await kept()).toHaveLength(1)
})

test('the end waits until a bot has its browser back, and for no recording that is safe', async () => {
  const { controller, engine, upload, stopAndSend } = await pretendRecording()
  // The failed first upload leaves the recording pending, so that there is one to retry below.
  upload.mockRejectedValueOnce(new Error('Upload interrupted'))
  await controller.start()
  await stopAndSend()
  // This hold is never released, so the app can end only if a repeated upload doesn't keep it.
  hold(engine, 'complete')
  void controller.retry(controller.pending[0]?.id ?? '')
  await expect.poll(() => engine.complete).toHaveBeenCalled()
  const app = createApp()
  const [leaving, tell] = [Promise.withResolvers<void>(), vi.fn()]
  const leaveBrowser = vi.fn(() => leaving.promise)
  holdQuit({ app: app as never, controller, leaveBrowser, tell, end() {} })
  app.quit()
  app.quit()
  app.emit('activate')
  expect(app.hasEnded).toBe(false)
  leaving.resolve()
  await expect.poll(() => app.hasEnded).toBe(true)
  // The second quit finds the app already held, so the browser is left once. `activate` asks for
  // one relaunch, and `tell` stays silent because no recording was at risk.
  expect([leaveBrowser, app.relaunch, tell].map(({ mock }) => mock.calls.length)).toEqual([1, 1, 0])
})

test('the end waits for the upload, and whoever starts the app meanwhile gets it anew', async () => {
  const { controller, engine } = await pretendRecording()
  const app = createApp()
  const tell = vi.fn()
  holdQuit({ app: app as never, controller, tell, end() {} })
  // Comes while nothing is held, so it must not lead to a relaunch. The last check would show its
  // link otherwise.
  app.emit('second-instance', {}, ['Tandelo', 'korvel-bots://open'])
  const uploading = hold(engine, 'complete')
  await controller.start()
  void controller.stop()
  app.quit()
  app.quit()
  app.emit('second-instance', {}, ['Tandelo', 'korvel-bots://record'])
  await expect.poll(() => controller.phase).toBe('uploading')
  // Two quits with an unsafe recording, two tellings.
  expect([app.hasEnded, tell.mock.calls.length]).toEqual([false, 2])
  uploading.resolve()
  await expect.poll(() => app.hasEnded).toBe(true)
  // The program's own name, first in the list, is cut off before the relaunch.
  expect(app.relaunch.mock.calls).toEqual([[{ args: ['korvel-bots://record'] }]])
})
