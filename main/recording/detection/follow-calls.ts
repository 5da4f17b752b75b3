import { t } from '../../texts.ts'
import { shouldAutoRecord } from '../agenda-refresh.ts'
import type { Starting } from '../commands/start-recording.ts'
import type { DetectedCall } from '../equipment/meeting-detection.ts'
import type { RecordingEquipment } from '../equipment/recording-equipment.ts'
import type { MeetingEnd } from '../meeting-end.ts'
import type { RecordingParts } from '../recording-parts.ts'
import type { Look, LookForCalls } from './look-for-calls.ts'
import { isMovedPage } from './meeting-windows.ts'
import { isNextMeeting } from './next-meeting.ts'

const interval = 2_000
/** How long an open menu, or the choice of a window, may keep a countdown from its end. */
const longestHold = 30_000

type CallFollowing = {
  look: LookForCalls
  /** Of the user's choice; empty for the system's own. */
  selectedMicrophoneName: () => string
  /** The window that shows a call may be filmed without being asked for. */
  automaticVideoEnabled: () => boolean
}

/**
 * Records calls that should be recorded by themselves: from the first look on, provisionally, and for good once the
 * countdown has run out. Whatever is unclear keeps the recording.
 */
export function createCallFollower(
  parts: RecordingParts,
  { starting, meetingEnd }: { starting: Starting; meetingEnd: MeetingEnd },
  { look, selectedMicrophoneName, automaticVideoEnabled }: CallFollowing,
) {
  const { platform, state, controller, engine, detection, access, clock, update } = parts
  const { detector, autoSource } = detection
  let isLooking = false
  /** The call that isn't recorded because the calendar says so. */
  let calledOff: DetectedCall | null = null

  const isCapturing = () => controller.phase === 'recording' || controller.phase === 'paused'
  /** Only these keep calls from being recorded by themselves. */
  const isRecordingByHand = () => isCapturing() && state.following.phase === 'none'

  function isInterested() {
    const { autoEnabled, following, agenda, countdownHeldAt } = state
    const isWanted =
      autoEnabled ||
      following.phase !== 'none' ||
      agenda.items.some(({ captureMode }) => captureMode === 'desktop')
    // The user looks through the overlay's menu before the countdown goes on.
    const isHeld = state.preparing || (countdownHeldAt !== null && controller.provisional)
    // While a recording begins or is being finished, nothing can be said about the next one.
    const isSettled = controller.isFree || isCapturing()
    return isWanted && !isHeld && isSettled && !state.quitting && !parts.isInstalling()
  }

  async function keep() {
    await controller.confirmCountdown()
    // What could not be kept goes on, and is tried again.
    if (controller.provisional) detector.countDown(clock.uptime())
    else if (isCapturing()) detector.record()
    // There is nothing to keep: it couldn't begin, or broke off.
    else if (detector.decision === 'recorded') detector.decision = 'open'
    update()
  }

  function forgetSource() {
    engine.audioOnly()
    autoSource.reset()
  }

  /** Resolves to false when its user keeps it just now: it is then followed like any other. */
  async function discardProvisional() {
    if (!controller.provisional) return true
    if (!(await controller.discardProvisional())) return false
    state.following = { phase: 'none' }
    forgetSource()
    return true
  }

  async function hesitate() {
    if (detector.unknown(clock.uptime()) === 'start') await keep()
    update()
  }

  const isStillActive = ({ isStillActive }: Look) => (detector.call ? isStillActive(detector.call) : false)

  /** Its window may have another title by now. The object stays: the choice of a window knows the call by it. */
  function renewCall({ activeCall }: Look) {
    if (detector.call && detector.call.key === activeCall?.key) Object.assign(detector.call, activeCall)
  }

  /** Keeps the call in mind as one that isn't recorded by itself, for as long as it goes on. */
  function refuse(seen: Look) {
    const { activeCall } = seen
    calledOff = null
    if (activeCall && activeCall.key !== detector.call?.key) detector.reset()
    detector.observe(activeCall, isStillActive(seen) !== false, clock.uptime())
    renewCall(seen)
    detector.cancel()
  }

  const isNext = (known: DetectedCall, seen: DetectedCall, { hasEnded = false } = {}) =>
    isNextMeeting(known, seen, { events: state.agenda.items, now: clock.now(), hasEnded })

  /** The next call is to be recorded. What was paused may be about to be thrown away: its user decides about it. */
  const makeRoom = () => controller.stop({ upload: controller.phase !== 'paused' })

  /** The call has ended, but its recording still runs. */
  async function afterEnd(endedCall: DetectedCall, { activeCall }: Look) {
    if (!activeCall) return
    state.following = { phase: 'none' }
    if (activeCall.key !== endedCall.key || isNext(endedCall, activeCall, { hasEnded: true }))
      return makeRoom()
    detector.call = endedCall
    detector.record()
    state.following = { phase: 'call' }
    update()
  }

  /** Whether the user wants the call recorded. If not, nothing stays of what was. */
  async function isWanted(seen: Look) {
    const { agenda, autoEnabled, autoDetectMeetings, autoRecordCalendar } = state
    const call = seen.activeCall ?? detector.call
    const event = detection.matchingCalendarEvent(call, agenda.items, clock.now())
    if (shouldAutoRecord(event, autoEnabled, autoDetectMeetings, autoRecordCalendar)) {
      // Its user has changed that in the calendar.
      if (event?.captureMode && calledOff && detector.call === calledOff) {
        calledOff = null
        detector.decision = 'open'
      }
      return true
    }
    if (!(await discardProvisional())) return true
    // A call may last longer than the event that says so.
    if (event?.captureMode) {
      refuse(seen)
      calledOff = detector.call
    }
    // What the user has refused stays refused, whatever else they wish.
    else if (detector.decision === 'refused')
      detector.observe(null, isStillActive(seen) !== false, clock.uptime())
    else detector.reset()
    update()
    return false
  }

  async function chooseWindow(call: DetectedCall, { windows, screenCaptureAllowed }: Look) {
    // A Mac's recording can't begin to film by itself.
    if (!automaticVideoEnabled() || (platform === 'darwin' && state.following.phase === 'call')) return
    const window = autoSource.next(call, windows, engine.videoEnabled)
    if (!window) return
    if (!screenCaptureAllowed) {
      controller.error = t(
        'Screen access unavailable — recording audio only. Select a window to enable video.',
      )
      return
    }
    state.preparing = true
    try {
      await engine.selectWindow(window)
    } catch {
      controller.error = t('Unable to capture meeting window — recording audio only.')
    } finally {
      state.preparing = false
    }
  }

  async function beginCountdown(owner: string) {
    // A start that fails gives the call up. That this can't be read for once must not.
    await access.recordingAccess()
    if (detector.deadline === null || !controller.isFree || state.preparing) return
    detector.countDown(clock.uptime())
    const { error } = controller
    state.following = { phase: 'call' }
    await starting.start({ auto: true, countdown: true, owner })
    if (!isCapturing()) {
      state.following = { phase: 'none' }
      detector.cancel()
    } else if (!controller.error) controller.error = error
  }

  /** Everything that follows from one look. */
  async function follow(seen: Look, owner: string) {
    const { activeCall } = seen
    engine.microphoneName = selectedMicrophoneName() || seen.microphoneName || engine.microphoneName
    state.screenCaptureAllowed = seen.screenCaptureAllowed

    if (isRecordingByHand()) return refuse(seen)
    if (state.following.phase === 'ended') return afterEnd(state.following.call, seen)
    if (!activeCall && !detector.call && controller.isFree) return forgetSource()
    if ((state.following.phase === 'none' || controller.provisional) && !(await isWanted(seen))) return

    if (detector.call && activeCall && isMovedPage(detector.call, activeCall)) {
      Object.assign(detector.call, activeCall)
    }
    const isAnother = activeCall && activeCall.key !== detector.call?.key
    // Two calls at once would not have been told apart: the other one speaks for the end of a call in doubt.
    const stillActive = isStillActive(seen) ?? (isAnother ? false : null)
    if (stillActive === null) return hesitate()
    const isUndecided = isAnother && !stillActive && detector.decision !== 'recorded'
    if (isUndecided && (await discardProvisional())) {
      detector.reset()
      forgetSource()
      controller.error = ''
    }

    const { call } = detector
    // What was decided about a meeting says nothing about the next.
    const wasMissing = detector.decision !== 'open' && detector.missingSince !== null
    const isBack = isAnother && stillActive
    // Who talks in another app by now hasn't only dropped out.
    const isOver = call && activeCall && (activeCall.platform !== call.platform || isNext(call, activeCall))
    if (wasMissing && !isBack && isOver) {
      state.following = { phase: 'none' }
      detector.reset()
      return makeRoom()
    }
    const action = detector.observe(activeCall, stillActive, clock.uptime())
    renewCall(seen)
    if (detector.call && detector.call.key === activeCall?.key) await chooseWindow(detector.call, seen)
    if (controller.provisional && detector.deadline === null && action !== 'start') await discardProvisional()
    if (detector.deadline !== null && controller.isFree) await beginCountdown(owner)
    const isKeptAtOnce = state.keepsFromStart && controller.provisional
    state.keepsFromStart = false
    if (action === 'start' || isKeptAtOnce) await keep()
    if (action === 'stop' && call) meetingEnd.ask(call)
    update()
  }

  /** Looks once, unless something speaks against it. */
  return async function lookOnce() {
    const { deadline } = detector
    if (controller.provisional && deadline !== null && clock.uptime() >= deadline + longestHold) await keep()
    const owner = controller.session?.owner
    if (isLooking || owner === undefined || !isInterested()) return
    isLooking = true
    try {
      const seen = await look()
      if (controller.session?.owner === owner && isInterested()) await follow(seen, owner)
    } catch {
      // The computer could not be read.
      if (controller.session?.owner === owner && isInterested()) await hesitate()
    } finally {
      isLooking = false
    }
  }
}

/** Looks for calls every two seconds, while anybody wants them recorded. */
export const createMeetingWatch =
  (following: CallFollowing): RecordingEquipment['watchMeetings'] =>
  (parts, actions) => {
    const lookOnce = createCallFollower(parts, actions, following)
    return parts.clock.every(interval, () => void lookOnce())
  }
