/**
 * The desktop app's recording without its windows, as a process that can be killed at any moment: its controller, its
 * folders, the Mac's engine with the pretended helper, FFmpeg, and the upload. `run-recording-storm.ts` plays its user.
 */
import { setTimeout as wait } from 'node:timers/promises'
import { systemClock } from '#main/clock.ts'
import { createCaptureHelper } from '#main/recording/capture/capture-helper.ts'
import { createMeetingCapture } from '#main/recording/capture/meeting-capture.ts'
import type { LiveMeeting } from '#main/recording/equipment/live-meeting.ts'
import { RecordingAuthError } from '#main/recording/recording-auth-requests.ts'
import { RecordingController } from '#main/recording/recording-controller.ts'
import { createRecordingFolders } from '#main/recording/recording-folders.ts'
import { createRemoteRemoval } from '#main/recording/remove-meeting.ts'
import { prepareRecording } from '#main/recording/upload/prepare-recording.ts'
import { createSyncRecording } from '#main/recording/upload/sync-recording.ts'
import { runTool } from '#main/run-tool.ts'
import { findProgram } from '../find-program.ts'

/** What the user does, or the computer to them. */
export type RecorderAct =
  | { act: 'start'; title: string; countdown: boolean }
  | { act: 'confirm' | 'pause' | 'resume' | 'stop' | 'discard' | 'retry' | 'kill the helper' | 'look' }
  | { act: 'sign in'; owner: string | null }
  | { act: 'token'; token: string | null }

export type RecorderState = {
  phase: string
  active?: string
  pending: string[]
}

/**
 * The folder of the recordings, the service's address, and the share of tool runs that fail, from
 * 0 to 1. With the default of 0 none fails.
 */
const [root = '', apiUrl = '', diskFails = '0'] = process.argv.slice(2)
const limits = { answer: 1_500, finalAnswer: 1_500, silence: 1_500 }

/** The current token; the page renews it when the service has refused it. */
let token: string | null = null
/**
 * Reads the token anew at each call, so a token that arrives during an upload counts from the next
 * request on.
 */
async function credentials() {
  if (!token) throw new RecordingAuthError('Sign in to continue')
  return token
}

/** A disk that is full now and then. */
const falter: typeof runTool = async (file, args, patience) => {
  // The tool does its work before the failure is thrown, so its output may already lie on the disk
  // when the caller hears of an error.
  const output = await runTool(file, args, patience)
  if (Math.random() < Number(diskFails))
    throw Object.assign(new Error('No space left on device'), { code: 'ENOSPC' })
  return output
}
const sync = createSyncRecording({
  encoder: findProgram('ffmpeg'),
  limits,
  // Only the preparing of an upload meets the faltering disk; the capture helper below gets the
  // plain runTool.
  prepare: (folder, encoder, video) => prepareRecording(folder, encoder, video, falter),
})
const { forget, removeRemote } = createRemoteRemoval(apiUrl, fetch)
const folders = createRecordingFolders({
  root,
  now: Date.now,
  // Credentials come first: while nobody is signed in this rejects before forget is called.
  forget: async (id) => forget(id, await credentials()),
  sync: (folder, recording, signal) => sync(folder, recording, { apiUrl, credentials, signal }),
})

/**
 * The cast hides from the type checker whatever is missing here, so a further method of
 * LiveMeeting that the engine comes to call must be added by hand.
 */
const silentMeeting = (id: string) =>
  ({
    id,
    state: { status: 'complete' },
    prepareRecording() {},
    startRecording() {},
    audio() {},
    setPaused() {},
    finish: async () => {},
    cancel: async () => {},
    dispose() {},
  }) as unknown as LiveMeeting

const helper = createCaptureHelper({ file: 'native/bin/meeting-capture', runTool })
let newestHelper: ReturnType<typeof helper.start> | undefined
const engine = createMeetingCapture({
  clock: systemClock,
  helper: {
    // Keeps hold of the latest helper process, which "kill the helper" needs in order to strike it
    // from outside the engine.
    start(...args) {
      newestHelper = helper.start(...args)
      return newestHelper
    },
  },
  lookForCalls: () => Promise.reject(new Error('Nobody calls')),
  microphone: () => ({ id: '', name: '' }),
  createLiveMeeting: ({ id }) => silentMeeting(id),
})({
  apiUrl,
  folders,
  recordingCredentials: credentials,
  onLiveChanged() {},
  onAudioLevel() {},
  onVideoStopped() {},
  onCaptureStatus() {},
  // The engine is made before the controller, which needs it. That works because the name is
  // looked up only when a stop is reported, and by then the controller must exist.
  onUnexpectedStop: (error) => controller.interrupted(error),
})
const controller: RecordingController = new RecordingController({
  engine,
  folders,
  clock: systemClock,
  changed() {},
  saved() {},
  removeRemote,
})

async function perform(wish: RecorderAct) {
  switch (wish.act) {
    case 'token':
      token = wish.token
      return
    case 'sign in':
      // The token is handed over as it is at this moment, so a "token" act has to come before
      // "sign in"; otherwise the session begins with an empty one.
      return controller.setSession(wish.owner === null ? null : { owner: wish.owner, token: token ?? '' })
    case 'start':
      return controller.start(wish.title, 'call', wish.countdown)
    case 'confirm':
      return controller.confirmCountdown()
    case 'discard':
      return controller.discard()
    case 'retry':
      await controller.whenSent()
      // One after the other, and a retry that fails is passed over so that the remaining
      // recordings still get their turn.
      for (const { id } of controller.pending) await controller.retry(id).catch(() => {})
      return
    case 'kill the helper':
      newestHelper?.kill('SIGKILL')
      // Leaves a moment for the helper's end to be noticed before the state is reported.
      return wait(100)
    case 'look':
      await controller.whenSent()
      return controller.refresh()
    default:
      // Only "pause", "resume" and "stop" get here, and each is also the name of the controller's
      // method. A new act without a case of its own must match one too.
      return controller[wish.act]()
  }
}

process.on('message', async ({ number, ...wish }: RecorderAct & { number: number }) => {
  // A failed act is only logged: the answer below still goes out, so whoever asked isn't left
  // waiting.
  await perform(wish).catch((error) => console.error(error))
  // Read after the act, so the answer shows what it led to. The number goes back unchanged and
  // ties the answer to its request, since acts that overlap may finish in another order.
  const { phase, active, pending } = controller
  process.send?.({ number, phase, active: active?.id, pending: pending.map(({ id }) => id) })
})
// Ends the process when its parent is gone, so no recorder is left running alone.
process.on('disconnect', () => process.exit())
// Sent last, when the listeners above are in place and no act can be missed.
process.send?.('ready')
