import type { RecordingAccess } from '#bridge/contract.ts'
import { messageOf } from '#common/message-of.ts'
import { t } from '../../texts.ts'
import type { CapturedTitle } from '../equipment/meeting-detection.ts'
import type { RecordingParts } from '../recording-parts.ts'

type StartRequest = {
  video?: boolean
  /** It begins by itself, because a call was detected. */
  auto?: boolean
  /** For whom it was asked; the signed-in user unless given. */
  owner?: string
  /** The title of an earlier request that had to wait. */
  title?: CapturedTitle
  /** It is kept only if the countdown runs out. */
  countdown?: boolean
}

/** Starts recordings, after making sure that the system allows them. Tells why one of which nothing is left has failed. */
export function createStart(parts: RecordingParts, tellFailure: (reason: string) => void = () => {}) {
  const { platform, state, controller, engine, detection, access, clock } = parts
  const { detector } = detection

  const isStillFor = (owner: string) => controller.session?.owner === owner

  /** A Mac records with either kind of sound; elsewhere both come from one place. */
  const hears = ({ microphone, systemAudio }: RecordingAccess) =>
    platform === 'darwin' ? microphone || systemAudio : microphone && systemAudio

  async function readAccess() {
    const allowed = await access.recordingAccess()
    state.screenCaptureAllowed = allowed.video
    return allowed
  }

  /** Resolves to false when the user has to allow it first; they start again afterwards. */
  async function ensureScreenAccess() {
    if ((await readAccess()).video) return true
    if (engine.videoEnabled) await engine.changeVideo(false)
    state.screenPermissionRequestedAt = clock.uptime()
    parts.update()
    try {
      await access.openRecordingSettings('video')
    } finally {
      state.screenPermissionRequestedAt = null
      parts.update()
    }
    return false
  }

  /** The window that the user chose may know better than a placeholder what the meeting is called. */
  function bestTitle(title: CapturedTitle): CapturedTitle {
    if (title.source !== 'placeholder' || !engine.videoEnabled || !engine.videoPlatform) return title
    const found = detection.callTitle(engine.windowTitle ?? '', engine.videoPlatform)
    return found ? { title: found, source: 'call' } : title
  }

  async function prepare(request: Required<StartRequest>) {
    const { video, auto, owner, title, countdown } = request
    const allowed = await readAccess()
    if (!isStillFor(owner)) return
    if (!hears(allowed)) {
      state.permissionStart = { owner, video, title }
      parts.navigate({ page: 'recording-permissions' })
      if (!allowed.supported)
        controller.error = t('Meeting recording is unavailable on this operating system.')
      return
    }
    state.permissionStart = null
    if (video) {
      if (!(await ensureScreenAccess()) || !isStillFor(owner)) return
      if (!(await engine.chooseWindow())) return
    } else if (!auto) engine.audioOnly()
    const isWanted = !countdown || detector.deadline !== null
    if (parts.isInstalling() || !isStillFor(owner) || !isWanted) return
    const best = bestTitle(title)
    await controller.start(best.title, best.source, countdown)
    if (!controller.active && controller.error) throw new Error(controller.error)
  }

  /** Does nothing while something runs or is being prepared. A failure shows as the recording's error. */
  async function start({ video = false, auto = false, countdown = false, ...request }: StartRequest = {}) {
    const owner = controller.session?.owner
    const isBusy = state.preparing || !controller.isFree || parts.isInstalling()
    if (owner === undefined || owner !== (request.owner ?? owner) || isBusy) return
    const title =
      request.title ?? detection.capturedMeetingTitle(detector.call, state.agenda.items, clock.now())
    if (!auto) detector.cancel()
    state.preparing = true
    try {
      await prepare({ video, auto, owner, title, countdown })
    } catch (error) {
      const reason = messageOf(error)
      controller.error = reason
      // One that waits on this computer has a notice of its own.
      if (!controller.pending.some((recording) => recording.error === reason)) tellFailure(reason)
    } finally {
      state.preparing = false
      parts.update()
    }
  }

  /** Goes on with the start that waited for permissions. */
  async function retryStart() {
    const waiting = state.permissionStart
    if (!waiting || !isStillFor(waiting.owner))
      throw new Error(t('Recording request expired. Start a new recording.'))
    await start(waiting)
  }

  return { start, retryStart, ensureScreenAccess }
}

export type Starting = ReturnType<typeof createStart>
