/*
 * Gathers the recorder's state, the controller, the engine and the detected call into one plain
 * object for the windows. It changes nothing itself and is built from the current values on each
 * call. Where sources compete, the first one present wins: the title comes from the notes
 * signpost, then the active recording, then the detected meeting, and the limit's warning hides an
 * error.
 */
import type { RecordingStateSnapshot } from '#bridge/contract.ts'
import type { RecordingParts } from './recording-parts.ts'
import { endPromptOf } from './recording-state.ts'

/** Everything that the windows show about recording, as it is now. */
export function recordingSnapshot({
  state,
  controller,
  engine,
  detection,
  clock,
}: Pick<RecordingParts, 'state' | 'controller' | 'engine' | 'detection' | 'clock'>): RecordingStateSnapshot {
  const { active, provisional } = controller
  const { call, deadline } = detection.detector
  const { liveMeeting } = engine
  const endPrompt = endPromptOf(state)
  const captured = detection.capturedMeetingTitle(call, state.agenda.items)
  // The computer's time at which `uptime` was zero. With now 1,000,000 and uptime 40,000 it is
  // 960,000, so a deadline at uptime 70,000 becomes 1,030,000. Worked out anew for each snapshot,
  // so it follows a clock that was set.
  const launch = clock.now() - clock.uptime()
  /** Pages tell the time by the computer's clock. */
  const dateOf = (uptime: number | null | undefined) => (typeof uptime === 'number' ? launch + uptime : null)
  // The engine's live meeting must belong to the active recording, or the windows would show
  // another's transcript state. A provisional recording shows none.
  const isLive = !provisional && liveMeeting !== undefined && liveMeeting.id === active?.id
  return {
    ...(isLive && { live: { ...liveMeeting.state, id: liveMeeting.id } }),
    permissionRequired: state.capturePermissionRequired,
    phase: controller.phase,
    retryingId: controller.retryingId,
    sending: controller.sending,
    notesGenerating: state.notesSignpost !== null,
    endPrompt: endPrompt !== null,
    endPromptId: endPrompt?.id ?? null,
    endDeadline: dateOf(endPrompt?.deadline),
    theme: state.theme,
    title: state.notesSignpost?.title ?? active?.title ?? captured.title,
    calendar: captured.source === 'calendar',
    platform: engine.videoEnabled ? engine.videoPlatform : undefined,
    detectedPlatform: call?.platform,
    detectedWindowTitle: call?.windowTitle,
    microphone: engine.microphoneEnabled,
    microphoneName: engine.microphoneName,
    systemAudio: engine.systemEnabled,
    countdownPausedAt: dateOf(state.countdownHeldAt ?? state.screenPermissionRequestedAt),
    error: controller.limitWarning || controller.error,
    pending: controller.pending,
    deadline: dateOf(deadline),
    video: state.screenCaptureAllowed && engine.videoEnabled,
    screenCaptureAllowed: state.screenCaptureAllowed,
    sourceKind: engine.sourceKind,
    sourceIcon: engine.sourceIcon,
    windowTitle: engine.windowTitle,
  }
}
