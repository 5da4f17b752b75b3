/*
 * Checks when a recording may begin and what is left behind when it may not. Each test takes fresh
 * parts from pretendRecording, changes what the system allows or how the engine answers, and calls
 * start or retryStart. The outcome is read from the shared controller and state, since start
 * resolves without a value and turns a failure into controller.error.
 */
import { expect, test, vi } from 'vitest'
import { ben, pretendRecording } from '../pretended-recording.test-support.ts'
import { createStart } from './start-recording.ts'

const expired = 'Recording request expired. Start a new recording.'

// Either kind of sound is enough on darwin, while win32 needs both: system audio alone sends the
// user to the permissions page.
test.each([
  ['darwin', { microphone: true, systemAudio: false }, true],
  ['darwin', { microphone: false, systemAudio: false }, false],
  ['win32', { microphone: false, systemAudio: true }, false],
  ['win32', { microphone: true, systemAudio: true }, true],
] as const)('on %s, allowed %o, it records: %s', async (platform, granted, records) => {
  const { parts, controller, allowed, navigate, state } = await pretendRecording({ platform })
  Object.assign(allowed, granted)
  await createStart(parts).start()
  expect(controller.phase).toBe(records ? 'recording' : 'idle')
  expect(navigate.mock.calls).toEqual(records ? [] : [[{ page: 'recording-permissions' }]])
  expect(state).toMatchObject({ preparing: false, permissionStart: records ? null : { owner: 'mira' } })
})

test('a start that lacked permissions goes on once they are there, with its title, for its user alone', async () => {
  const { parts, controller, allowed, detection } = await pretendRecording()
  const { start, retryStart } = createStart(parts)
  await expect(retryStart()).rejects.toThrow(expired)
  Object.assign(allowed, { microphone: false, systemAudio: false })
  // Answers once, so the title checked at the end has to come from the request that waited, not
  // from a second look at the call.
  vi.spyOn(detection, 'capturedMeetingTitle').mockReturnValueOnce({ title: 'Budget', source: 'calendar' })
  await start()
  Object.assign(allowed, { microphone: true })
  // The request stays in state while ben is signed in. He is refused, and mira can still go on
  // with it after signing in again.
  await controller.setSession(ben)
  await expect(retryStart()).rejects.toThrow(expired)
  await controller.setSession({ owner: 'mira', token: '' })
  await retryStart()
  expect(controller.active).toMatchObject({ title: 'Budget' })
})

test('a computer that can’t record says so, and goes on', async () => {
  const { parts, controller, allowed } = await pretendRecording({ platform: 'linux' })
  Object.assign(allowed, { microphone: false, systemAudio: false, video: false, supported: false })
  await createStart(parts).start()
  expect(controller).toMatchObject({
    phase: 'idle',
    error: 'Meeting recording is unavailable on this operating system.',
  })
})

test('why a recording didn’t start is told, unless something of it waits and says so itself', async () => {
  const { parts, controller, engine } = await pretendRecording()
  const tell = vi.fn()
  const { start } = createStart(parts, tell)
  // Taken before the spy replaces it, so that the second attempt can truly begin and then fail.
  const { start: record } = engine
  vi.spyOn(engine, 'start')
    .mockRejectedValueOnce(new Error('The disk is full'))
    .mockImplementationOnce(async (recording) => {
      await record(recording)
      throw new Error('The helper is gone')
    })
  await start()
  expect(controller.pending).toEqual([])
  // This failure leaves a pending recording with the same error text, which is why start doesn't
  // pass it to tell.
  await start()
  expect(controller.pending).toMatchObject([{ error: 'The helper is gone' }])
  await start()
  expect(controller.phase).toBe('recording')
  expect(tell.mock.calls).toEqual([['The disk is full']])
})

test('recording a screen that isn’t allowed opens the settings, and records nothing', async () => {
  const { parts, controller, access, allowed, state, clock, update } = await pretendRecording()
  allowed.video = false
  const since: (number | null)[] = []
  // Notes the time at each update: before the settings open, after openRecordingSettings has
  // settled, and when start ends.
  update.mockImplementation(() => since.push(state.screenPermissionRequestedAt))
  await createStart(parts).start({ video: true })
  expect(access.openRecordingSettings).toHaveBeenCalledWith('video')
  expect(since).toEqual([clock.uptime(), null, null])
  expect(controller).toMatchObject({ phase: 'idle', error: '' })
})

test('a chosen meeting window names a recording that has no better title', async () => {
  const { parts, engine, controller, detection } = await pretendRecording()
  Object.assign(engine, { videoPlatform: 'zoom', windowTitle: 'Zoom Meeting - Sprint planning' })
  vi.spyOn(detection, 'callTitle').mockReturnValueOnce('Sprint planning')
  await createStart(parts).start({ video: true })
  expect(controller.active?.title).toBe('Sprint planning')
})

test('one start at a time, none for another user, and none while an update is installed', async () => {
  const { parts, access, controller, isInstalling } = await pretendRecording()
  const { start } = createStart(parts)
  const read = vi.spyOn(access, 'recordingAccess')
  await start({ owner: 'ben' })
  // The busy check at the top of start uses up this single true, so the starts below aren't held
  // back by it.
  isInstalling.mockReturnValueOnce(true)
  await start()
  expect(read).not.toHaveBeenCalled()

  // Left open, this keeps the first start inside prepare with preparing set, so the second returns
  // before it reads the access.
  const answer = Promise.withResolvers<never>()
  read.mockReturnValueOnce(answer.promise)
  const first = start()
  await start()
  answer.reject(new Error('Capture helper failed'))
  await first
  expect(read).toHaveBeenCalledTimes(1)
  expect(controller.error).toBe('Capture helper failed')
  await start()
  expect(controller).toMatchObject({ phase: 'recording', error: '' })
})
