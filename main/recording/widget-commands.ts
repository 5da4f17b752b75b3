import type { WidgetCommand } from '#bridge/contract.ts'
import { messageOf } from '#common/message-of.ts'
import { t } from '../texts.ts'
import { countdownTime } from './detection/meeting-detector.ts'
import type { MeetingEnd } from './meeting-end.ts'
import type { RecordingParts } from './recording-parts.ts'
import { recordingSnapshot } from './recording-snapshot.ts'
import type { Starting } from './start-recording.ts'

type SourceCommand = Extract<WidgetCommand, `${'video' | 'microphone' | 'system'}-${string}`>

/** What the user can ask for in the tray's menu, the overlay and the main window. */
export function createWidgetCommands(
  parts: RecordingParts,
  { starting, meetingEnd }: { starting: Starting; meetingEnd: MeetingEnd },
) {
  const { state, controller, engine, detection, clock, update } = parts
  const { detector, autoSource } = detection

  function endAutomatic() {
    meetingEnd.clearPrompt()
    detector.cancel()
    state.automatic = false
  }

  async function stop() {
    await controller.confirmCountdown()
    // Still provisional, it would be thrown away. Rather go on, and say what is wrong.
    if (controller.provisional) return
    if (state.endPrompt) meetingEnd.raiseSignpost()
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
    if (!controller.provisional && controller.phase === 'recording') {
      detector.deadline = null
      detector.recording = true
    }
    update()
  }

  /** The detected call isn't recorded, however long it goes on. */
  async function dismiss() {
    detector.cancel()
    state.automatic = false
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

  async function changeSource(command: SourceCommand) {
    const isCapturing = controller.phase === 'recording' || controller.phase === 'paused'
    if ((!isCapturing && detector.deadline === null) || state.preparing) return
    if (command.startsWith('video')) autoSource.override()
    state.preparing = true
    const began = clock.now()
    try {
      await changes[command]()
    } catch (error) {
      controller.error = messageOf(error)
    } finally {
      // Choosing a window must not use up the time to say no.
      if (detector.deadline !== null) detector.deadline += clock.now() - began
      state.preparing = false
      update()
    }
  }

  const commands: Record<Exclude<WidgetCommand, SourceCommand>, () => void | Promise<void>> = {
    'open-chat': openChat,
    permissions: () => parts.navigate({ page: 'recording-permissions' }),
    'continue-recording'() {
      meetingEnd.clearPrompt()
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
    /** The countdown stands still while the user looks through the overlay's menu. */
    configure(isOpen: boolean) {
      const openedAt = state.configurationOpenedAt
      if (isOpen) state.configurationOpenedAt = openedAt ?? clock.now()
      else {
        const { deadline } = detector
        // The menu may have been open before there was a countdown.
        if (openedAt !== null && deadline !== null)
          detector.deadline = clock.now() + Math.min(deadline - openedAt, countdownTime)
        state.configurationOpenedAt = null
      }
      update()
    },
  }
}

export type WidgetCommands = ReturnType<typeof createWidgetCommands>
