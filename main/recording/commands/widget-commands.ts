import type { WidgetCommand } from '#bridge/contract.ts'
import { messageOf } from '#common/message-of.ts'
import { t } from '../../texts.ts'
import { countdownTime } from '../detection/meeting-detector.ts'
import type { MeetingEnd } from '../meeting-end.ts'
import type { RecordingParts } from '../recording-parts.ts'
import { recordingSnapshot } from '../recording-snapshot.ts'
import { endPromptOf } from '../recording-state.ts'
import type { Starting } from './start-recording.ts'

type SourceCommand = Extract<WidgetCommand, `${'video' | 'microphone' | 'system'}-${string}`>

/** What the user can ask for in the tray's menu, the overlay and the main window. */
export function createWidgetCommands(
  parts: RecordingParts,
  { starting, meetingEnd }: { starting: Starting; meetingEnd: MeetingEnd },
) {
  const { state, controller, engine, detection, clock, update } = parts
  const { detector, autoSource } = detection
  /** The overlay's open menu, and changes that aren't done yet. */
  const holds = new Set<string>()

  function endAutomatic() {
    detector.cancel()
    state.following = { phase: 'none' }
  }

  async function stop() {
    await controller.confirmCountdown()
    // Still provisional, it would be thrown away. Rather go on, and say what is wrong.
    if (controller.provisional) return
    if (endPromptOf(state)) meetingEnd.raiseSignpost()
    endAutomatic()
    await controller.stop()
  }

  async function cancel() {
    endAutomatic()
    await controller.discard()
  }

  async function recordNow() {
    if (detector.deadline === null) return
    state.keepsFromStart = !controller.active
    await controller.confirmCountdown()
    const isCapturing = controller.phase === 'recording' || controller.phase === 'paused'
    if (!controller.provisional && isCapturing) detector.record()
    update()
  }

  /** The detected call isn't recorded, however long it goes on. */
  async function dismiss() {
    endAutomatic()
    autoSource.override()
    await controller.discard()
    engine.audioOnly()
    update()
  }

  function openChat() {
    const { liveMeeting } = engine
    if (!liveMeeting?.botId) throw new Error('Meeting chat unavailable')
    const { title, detectedPlatform, platform } = recordingSnapshot(parts)
    const source = detectedPlatform ?? platform ?? 'desktop'
    parts.navigate({
      page: 'bots',
      id: liveMeeting.botId,
      liveMeeting: { id: liveMeeting.id, title, source },
    })
  }

  const changes: Record<SourceCommand, () => Promise<void>> = {
    'microphone-on': () => engine.changeAudio('microphone', true),
    'microphone-off': () => engine.changeAudio('microphone', false),
    'system-on': () => engine.changeAudio('system-audio', true),
    'system-off': () => engine.changeAudio('system-audio', false),
    'video-off': () => engine.changeVideo(false),
    'video-on': () => withScreenAccess(() => engine.changeVideo(true)),
    'video-detected': () =>
      withScreenAccess(async () => {
        const { call } = detector
        if (call && !engine.videoEnabled) await engine.selectDetected(call.appName, call.windowTitle)
      }),
  }

  async function withScreenAccess(change: () => Promise<void>) {
    const owner = controller.session?.owner
    if ((await starting.ensureScreenAccess()) && controller.session?.owner === owner) await change()
  }

  const isChangeable = () =>
    controller.phase === 'recording' || controller.phase === 'paused' || detector.deadline !== null

  /** The user may take minutes to choose a window. Only the next such choice waits for that. */
  async function changeSource(command: SourceCommand) {
    const change = command.startsWith('video') ? 'video' : command
    if (!isChangeable() || holds.has(change)) return
    if (change === 'video') autoSource.override()
    if (controller.error !== state.captureWarning) controller.error = ''
    holdCountdown(change, true)
    try {
      await changes[command]()
    } catch (error) {
      // Nobody misses it in a recording that is over.
      if (isChangeable()) controller.error = messageOf(error)
    } finally {
      holdCountdown(change, false)
    }
  }

  /** The time to say no stands still while the user looks through the overlay's menu, or chooses a window. */
  function holdCountdown(reason: 'menu' | 'video' | SourceCommand, isHeld: boolean) {
    if (isHeld) holds.add(reason)
    else holds.delete(reason)
    const since = state.countdownHeldAt
    if (holds.size > 0) state.countdownHeldAt = since ?? clock.uptime()
    else {
      const { deadline } = detector
      // It may have been held before there was a countdown.
      if (since !== null && deadline !== null)
        detector.deadline = clock.uptime() + Math.min(deadline - since, countdownTime)
      state.countdownHeldAt = null
    }
    update()
  }

  const commands: Record<Exclude<WidgetCommand, SourceCommand>, () => void | Promise<void>> = {
    'open-chat': openChat,
    permissions: () => parts.navigate({ page: 'recording-permissions' }),
    'continue-recording'() {
      // The call may be back by now: it then ends its recording as ever.
      if (state.following.phase === 'ended') state.following = { phase: 'none' }
      update()
    },
    dismiss,
    'record-now': recordNow,
    stop,
    cancel,
    pause: controller.pause,
    resume: controller.resume,
  }

  return {
    /**
     * Rejects what only a faulty page can ask, and every wish of somebody who isn't signed in. `recording` is the one
     * that it was said of. Once that has ended, it can still be thrown away; the next one isn't meant.
     */
    async run(action: string, recording = controller.active?.id) {
      if (!controller.session) throw new Error(t('Sign in before recording.'))
      if (recording !== controller.active?.id)
        return action === 'cancel' ? controller.discard(recording) : undefined
      if (Object.hasOwn(changes, action)) return changeSource(action as SourceCommand)
      if (!Object.hasOwn(commands, action)) throw new Error(t('Invalid recording command'))
      await commands[action as keyof typeof commands]()
    },
    /** The overlay's menu was opened or closed. */
    configure: (isOpen: boolean) => holdCountdown('menu', isOpen),
  }
}

export type WidgetCommands = ReturnType<typeof createWidgetCommands>
