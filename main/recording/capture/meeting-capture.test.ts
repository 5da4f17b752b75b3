/*
 * Runs the capture engine against a helper process and real folders on disk, while the live
 * meeting and the calls to the service are mocks. The tests follow a recording from its start
 * through pauses, a dying helper, changes of the filmed window, upload and discarding. Several
 * hold back a promise of the live meeting to show that the next recording can begin while the last
 * one is still being transcribed or canceled. Time is real here, so the waits decide how much
 * sound there is to check.
 */
import { randomUUID } from 'node:crypto'
import { mkdtemp, readdir, readFile, rm, writeFile } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { setTimeout as wait } from 'node:timers/promises'
import { expect, onTestFinished, test, vi } from 'vitest'
import { faultsOf, readMarks, whole } from '#local/capture/sound-marks.ts'
import { findProgram } from '#scripts/find-program.ts'
import { systemClock } from '../../clock.ts'
import { runTool } from '../../run-tool.ts'
import type { LookForCalls } from '../detection/look-for-calls.ts'
import type { LiveMeeting } from '../equipment/live-meeting.ts'
import { createRecordingFolders } from '../recording-folders.ts'
import { createCaptureHelper } from './capture-helper.ts'
import { createMeetingCapture } from './meeting-capture.ts'

const ffmpeg = findProgram('ffmpeg') ?? 'ffmpeg'
const unexpected = 'Recording stopped unexpectedly; local files retained.'

/**
 * The status stays 'live' even after finish, so an upload never takes the sound for transcribed
 * and tries to recover it. That attempt ends quietly where the folder has no live.pcm.
 */
const createLive = (id: string) => ({
  id,
  state: { status: 'live' },
  prepareRecording: vi.fn(),
  startRecording: vi.fn(),
  start: vi.fn(async () => {}),
  audio: vi.fn(),
  setPaused: vi.fn(),
  finish: vi.fn(async () => {}),
  cancel: vi.fn(async () => {}),
  dispose: vi.fn(),
})

/** The real engine and the pretended helper, a program of its own. */
async function openEngine() {
  const root = await mkdtemp(join(tmpdir(), 'capture-'))
  // A recording that is being thrown away when its test ends is still marked there.
  onTestFinished(() => rm(root, { recursive: true, force: true, maxRetries: 5 }))
  const sync = vi.fn(async () => {})
  const forget = vi.fn(async () => {})
  const folders = createRecordingFolders({ root, now: Date.now, forget, sync })
  // One entry for each live meeting the engine creates, in order, so live[0] belongs to the first
  // recording. An unwanted recovery would show up as an extra entry.
  const live: ReturnType<typeof createLive>[] = []
  const helper = createCaptureHelper({ file: 'native/bin/meeting-capture', runTool })
  const started: ReturnType<typeof helper.start>[] = []
  const start: typeof helper.start = (...args) => {
    // Each process is kept so that a test can kill it or speak in its place. It is also killed
    // when the test ends, or a test that fails before its stop would leave it running.
    const child = helper.start(...args)
    started.push(child)
    onTestFinished(() => void child.kill('SIGKILL'))
    return child
  }
  const told = { onLiveChanged: vi.fn(), onAudioLevel: vi.fn(), onVideoStopped: vi.fn() }
  const onUnexpectedStop = vi.fn()
  // No call is found, but the platform is still named; it is what the manifest must show as
  // meetingPlatform.
  const lookForCalls: LookForCalls = async () => ({
    windows: [],
    screenCaptureAllowed: true,
    activeCall: null,
    platform: 'zoom',
    isStillActive: () => false,
  })
  const engine = createMeetingCapture({
    clock: systemClock,
    helper: { start },
    lookForCalls,
    microphone: () => ({ id: '', name: '' }),
    createLiveMeeting({ id }) {
      live.push(createLive(id))
      return live.at(-1) as unknown as LiveMeeting
    },
  })({
    ...told,
    apiUrl: 'http://service',
    folders,
    recordingCredentials: async () => 'token',
    onCaptureStatus: vi.fn(),
    onUnexpectedStop,
  })
  const id = randomUUID()
  const recording = { id, owner: 'mira', title: 'Budget', titleSource: 'call' as const, countdown: false }
  const upload = () => {
    const budget = { id, title: 'Budget', retry: false }
    // The upload waits for engine.complete, and thus for the last transcription, before sync is
    // called.
    return folders.upload(budget, (signal) => engine.complete(budget, signal))
  }
  const marks = (track: 'system' | 'microphone') =>
    readMarks(join(root, id, `${track}.m4a`), track, { ffmpeg })
  return {
    engine,
    recording,
    id,
    root,
    folders,
    live,
    started,
    told,
    onUnexpectedStop,
    sync,
    forget,
    upload,
    marks,
  }
}

test('a recording has every second of both sounds, without its pauses', async () => {
  const { engine, recording, id, root, live, told, marks } = await openEngine()
  // With a countdown the live meeting is only prepared. It starts once the countdown is confirmed,
  // with the title and source held back until then.
  await engine.start({ ...recording, countdown: true })
  const [meeting] = live
  expect(meeting?.prepareRecording).toHaveBeenCalled()
  expect(JSON.parse(await readFile(join(root, id, 'manifest.json'), 'utf8'))).toMatchObject({
    owner: 'mira',
    meetingPlatform: 'zoom',
  })
  await engine.confirmCountdown(id)
  expect(meeting?.startRecording.mock.calls).toMatchObject([[{ title: 'Budget', titleSource: 'call' }]])
  await expect(engine.start(recording)).rejects.toThrow('A meeting is already recording')

  // The waits of 1.5 seconds before and after the pause give at least three seconds of sound,
  // which hold the marks 0, 1 and 2. The second spent paused must neither appear among them nor
  // leave a gap.
  await wait(1_500)
  await engine.pause()
  expect(meeting?.setPaused).toHaveBeenCalledWith(true)
  await wait(1_000)
  await engine.resume()
  expect(await engine.chooseWindow()).toBe(true)
  expect(engine).toMatchObject({ videoEnabled: true, sourceKind: 'display', windowTitle: 'Pretended screen' })
  await wait(1_500)
  await engine.stop()

  for (const track of ['system', 'microphone'] as const) {
    // The end may cut a later one.
    const heard = (await marks(track)).filter(({ second }) => second <= 2)
    expect(faultsOf(heard, 0, 2)).toEqual(whole)
  }
  expect(await readdir(join(root, id))).toEqual(
    expect.arrayContaining(['manifest.json', 'timing.json', 'video.mp4']),
  )
  expect(meeting?.audio.mock.calls.length).toBeGreaterThan(5)
  expect(told.onAudioLevel).toHaveBeenCalled()
  expect(meeting?.finish).toHaveBeenCalledTimes(1)
})

test('a helper that dies leaves all that it heard, and the next recording can begin', async () => {
  const { engine, recording, id, folders, live, started, onUnexpectedStop, marks } = await openEngine()
  await engine.start(recording)
  await wait(3_500)
  // SIGKILL leaves the helper no chance to finish its files, unlike the stop that the engine
  // sends.
  started[0]?.kill('SIGKILL')
  await expect.poll(() => onUnexpectedStop.mock.calls).toMatchObject([[{ message: unexpected }]])
  expect(live[0]?.dispose).toHaveBeenCalled()
  expect((await folders.pending('mira')).map((pending) => pending.id)).toEqual([id])
  // Its encoders end with it, a moment later.
  await expect.poll(async () => (await marks('system')).length, { timeout: 10_000 }).toBeGreaterThanOrEqual(2)

  // The ordinary stop of this second recording must not be reported as unexpected, so the count
  // stays at one.
  await engine.start({ ...recording, id: randomUUID() })
  await engine.stop()
  expect(onUnexpectedStop).toHaveBeenCalledTimes(1)
})

test('a window that is filmed again shows as filmed, also one that was chosen during the recording', async () => {
  const { engine, recording, started, told } = await openEngine()
  await engine.start(recording)
  // Its sound could come in the middle of what it is made to say.
  await engine.pause()
  const say = (line: object) => started[0]?.stdout?.emit('data', `${JSON.stringify(line)}\n`)
  await engine.selectWindow({ windowId: 5, appName: 'zoom.us', windowTitle: 'Budget', processId: 7 })
  // The window comes back under another id and the line names neither app nor title, so the engine
  // has to keep those of the chosen window.
  say({ videoRecovered: true, windowId: 6 })
  expect([engine.videoPlatform, engine.windowTitle]).toEqual(['zoom', 'Budget'])
  say({ videoStopped: true })
  expect(engine.videoEnabled).toBe(false)
  say({ videoRecovered: true, windowId: 7 })
  expect(engine.videoEnabled).toBe(true)
  // The count is exact although only one stop is said here: the callback is expected for more than
  // the end of the picture.
  expect(told.onVideoStopped).toHaveBeenCalledTimes(4)
  await engine.stop()
})

test('the last words of one meeting are transcribed while the next is recorded', async () => {
  const { engine, recording, live, sync, upload } = await openEngine()
  const transcribing = Promise.withResolvers<void>()
  await engine.start(recording)
  // This has to be set before the stop, which calls finish. The stop itself must not wait for the
  // promise, or the test would hang here.
  live[0]?.finish.mockReturnValueOnce(transcribing.promise)
  await engine.stop()
  // Not awaited, because it can't end before the transcription is resolved below.
  const uploaded = upload()
  const next = randomUUID()
  await engine.start({ ...recording, id: next })
  expect(engine.liveMeeting?.id).toBe(next)
  expect(live[0]?.dispose).not.toHaveBeenCalled()
  expect(sync).not.toHaveBeenCalled()
  transcribing.resolve()
  await uploaded
  expect(sync).toHaveBeenCalledTimes(1)
  // The first meeting is disposed of by its own upload, since it is no longer the newest. The
  // second is still recording and stays untouched.
  expect(live.map(({ dispose }) => dispose.mock.calls.length)).toEqual([1, 0])
  await engine.stop()
})

test('sound of a recording that is discarded before its transcription begins stays here', async () => {
  const { recording, id, root, live, folders, upload } = await openEngine()
  await folders.prepareCountdown(id, false)
  await folders.writeManifest({ ...recording, startedAt: new Date().toISOString() })
  // Without this file the recovery would end before it reads the manifest, and the discarding
  // below would never happen.
  await writeFile(join(root, id, 'live.pcm'), '')
  const { readManifest } = folders
  // Discards the recording in the middle of the recovery, after the sound was found but before a
  // live meeting exists. From there on no live meeting may be created, as that is what would send
  // the sound.
  vi.spyOn(folders, 'readManifest').mockImplementationOnce(async () => {
    await folders.discard(id)
    return readManifest(id)
  })
  await expect(upload()).rejects.toThrow()
  expect(live).toEqual([])
})

test('a discarded recording holds up no other, and the service hears of its end last', async () => {
  const { engine, recording, id, root, folders, live, forget } = await openEngine()
  const creating = Promise.withResolvers<void>()
  await engine.start(recording)
  live[0]?.cancel.mockReturnValueOnce(creating.promise)
  await engine.stop()
  // The pending cancellation is handed over as a promise, and this call must return without
  // waiting for it.
  await folders.cancel(id, false, engine.forget(id))
  const next = randomUUID()
  await engine.start({ ...recording, id: next })
  // The sound is gone at once, while the mark and the manifest stay until the cancellation is
  // through. The manifest names the owner, with whom forget is called at the end.
  await expect.poll(() => readdir(join(root, id))).toEqual(['canceled.json', 'manifest.json'])
  expect(forget).not.toHaveBeenCalled()
  creating.resolve()
  await expect.poll(() => readdir(root)).toEqual([next])
  expect(forget.mock.calls).toEqual([[id, 'mira']])
  await engine.stop()
})
