/*
 * Sends commands through run and configure and checks the recording they act on. The prepare
 * helper joins the commands, the start flow and the meeting's end around one set of pretended
 * parts, so they all change the same controller and state. Time moves by clock.pass, and held
 * promises keep a step unfinished while the next command arrives.
 */
import { expect, test, vi } from 'vitest'
import { createMeetingEnd } from '../meeting-end.ts'
import { hold, pretendRecording } from '../pretended-recording.test-support.ts'
import { recordingSnapshot } from '../recording-snapshot.ts'
import { createStart } from './start-recording.ts'
import { createWidgetCommands } from './widget-commands.ts'

const call = { key: 'zoom:7', platform: 'zoom', appName: 'zoom', windowTitle: 'Budget' } as const

async function prepare() {
  const recording = await pretendRecording()
  const { parts } = recording
  // meetingEnd and commands need each other. The arrow function reads commands only when it is
  // called, and by then the constant below has to be set.
  const meetingEnd = createMeetingEnd(parts, () => commands.run('stop'))
  const starting = createStart(parts)
  const commands = createWidgetCommands(parts, { starting, meetingEnd })
  return { ...recording, ...commands, ...starting, meetingEnd, snapshot: () => recordingSnapshot(parts) }
}

test('“Stop and save” keeps a recording that nobody has confirmed, or goes on when it can’t', async () => {
  const { controller, folders, run, upload } = await prepare()
  await controller.start('Call', 'call', true)
  // The failed confirmation leaves the recording provisional, so the first stop returns before
  // controller.stop. The second finds the mock used up, confirms, and ends the recording.
  vi.spyOn(folders, 'confirmCountdown').mockRejectedValueOnce(new Error('The disk is full'))
  await run('stop')
  expect(controller).toMatchObject({ phase: 'recording', provisional: true, error: 'The disk is full' })
  await run('stop')
  await controller.whenSent()
  expect(controller).toMatchObject({ phase: 'idle', error: '' })
  expect(upload).toHaveBeenCalledTimes(1)
})

test('the end of a meeting stops its recording six seconds after the question is on screen', async () => {
  const { controller, clock, meetingEnd, snapshot, upload, run } = await prepare()
  await controller.start('Budget')
  meetingEnd.ask(call)
  // A report on some other prompt starts no deadline: 29 seconds later the recording still runs.
  meetingEnd.promptIsShown('another question')
  clock.pass(29_000)
  await run('continue-recording')
  expect(snapshot()).toMatchObject({ phase: 'recording', endPrompt: false })

  meetingEnd.ask(call)
  // The six seconds count from this report, not from ask, so a prompt that is slow to appear takes
  // no time from the user.
  meetingEnd.promptIsShown(snapshot().endPromptId ?? '')
  expect(snapshot()).toMatchObject({ endPrompt: true, endDeadline: clock.now() + 6_000 })
  clock.pass(6_000)
  await expect.poll(() => upload).toHaveBeenCalledTimes(1)
  expect(snapshot()).toMatchObject({ notesGenerating: true, title: 'Budget', endPrompt: false })
  clock.pass(2_000)
  expect(snapshot().notesGenerating).toBe(false)
})

test('what is said of a recording that has ended is never done to the next one', async () => {
  const { controller, engine, run, upload, kept } = await prepare()
  await controller.start('First')
  const first = controller.active?.id
  const uploading = hold(engine, 'complete')
  await controller.stop()
  await controller.start('Second')
  const second = controller.active?.id
  await run('stop', first)
  await run('pause', first)
  // Of these three, only cancel reaches a recording that is no longer active: run hands the old id
  // to controller.discard, while stop and pause return without doing anything.
  const discarded = run('cancel', first)
  uploading.resolve()
  await discarded
  expect(controller).toMatchObject({ phase: 'recording', active: { id: second } })
  await expect.poll(kept).toEqual([second])
  expect(upload).not.toHaveBeenCalled()
})

test('the countdown waits while the user chooses a source or looks through the menu', async () => {
  const { detection, clock, engine, run, configure, snapshot } = await prepare()
  const { detector } = detection
  const deadline = clock.now() + 6_000
  detector.deadline = clock.uptime() + 6_000
  // Choosing takes five of the six seconds. The deadline was 6,000 ms away when the hold began and
  // is set 6,000 ms after its end, so it moves by 5,000.
  vi.spyOn(engine, 'changeVideo').mockImplementationOnce(async () => clock.pass(5_000))
  await run('video-on')
  expect(snapshot().deadline).toBe(deadline + 5_000)
  const openedAt = clock.now()
  configure(true)
  clock.pass(20_000)
  // A second opening keeps the first moment, so closing the menu gives back the whole 20 seconds:
  // 5,000 + 20,000 = 25,000.
  configure(true)
  expect(snapshot().countdownPausedAt).toBe(openedAt)
  configure(false)
  expect(snapshot()).toMatchObject({ deadline: deadline + 25_000, countdownPausedAt: null })
})

test('refuses what it doesn’t know, and everybody who isn’t signed in', async () => {
  const { controller, run } = await prepare()
  // Plain objects inherit toString, so a lookup without Object.hasOwn would find a function
  // instead of refusing.
  await expect(run('toString')).rejects.toThrow('Invalid recording command')
  await expect(run('open-chat')).rejects.toThrow('Meeting chat unavailable')
  await controller.setSession(null)
  await expect(run('pause')).rejects.toThrow('Sign in before recording.')
})

test('a window that is still being chosen holds up neither muting nor the next recording', async () => {
  const { controller, engine, run, start } = await prepare()
  const choice = Promise.withResolvers<void>()
  const changeAudio = vi.spyOn(engine, 'changeAudio')
  // Both video commands share one hold, so video-off is dropped while the choice is open. Each
  // audio command has its own.
  const changeVideo = vi.spyOn(engine, 'changeVideo').mockReturnValue(choice.promise)
  await controller.start('Budget')
  const chosen = run('video-on')
  await run('video-off')
  expect(changeVideo).toHaveBeenCalledTimes(1)
  await run('microphone-off')
  expect(changeAudio).toHaveBeenCalledWith('microphone', false)
  await run('stop')
  await start()
  expect(controller.phase).toBe('recording')
  choice.resolve()
  await chosen
})

test('whoever mutes while the recording begins is muted', async () => {
  const { engine, run, start, detection, clock } = await prepare()
  const changeAudio = vi.spyOn(engine, 'changeAudio')
  const beginning = hold(engine, 'start')
  // A running deadline lets sources be changed before the phase is recording, and keeps prepare
  // from dropping the countdown start.
  detection.detector.deadline = clock.uptime() + 6_000
  const started = start({ auto: true, countdown: true })
  await run('microphone-off')
  expect(changeAudio).toHaveBeenCalledWith('microphone', false)
  beginning.resolve()
  await started
})

test('a change of source that fails says why until one succeeds, or the recording is over', async () => {
  const { controller, engine, run } = await prepare()
  await controller.start()
  const changeAudio = vi.spyOn(engine, 'changeAudio')
  changeAudio.mockRejectedValueOnce(new Error('Recording control timed out'))
  await run('microphone-off')
  expect(controller.error).toBe('Recording control timed out')
  await run('microphone-off')
  expect(changeAudio.mock.lastCall).toEqual(['microphone', false])
  expect(controller.error).toBe('')
  // Rejects only after stop has ended the recording, when a failed change is no longer reported.
  const late = Promise.withResolvers<void>()
  changeAudio.mockReturnValueOnce(late.promise)
  const changed = run('microphone-on')
  await run('stop')
  late.reject(new Error('The recorder has ended'))
  await changed
  expect(controller.error).toBe('')
})
