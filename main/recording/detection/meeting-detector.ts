import type { MeetingDetector } from '../equipment/meeting-detection.ts'

/** The time to say no before a call is recorded. */
export const countdownTime = 6_000
/** A call may drop out for as long without having ended. */
const missingTime = 12_000
/** After so long without a clear look, the last one says nothing about the call any more. */
const longestDoubt = 60_000

export function createMeetingDetector(): MeetingDetector {
  /** The computer has kept silent about this countdown's call before. */
  let hasHesitated = false
  let lastMissing = Number.NEGATIVE_INFINITY

  const isDue = (now: number) => detector.deadline !== null && now >= detector.deadline

  function start() {
    detector.record()
    return 'start' as const
  }

  const detector: MeetingDetector = {
    call: null,
    decision: 'open',
    deadline: null,
    missingSince: null,

    observe(candidate, stillActive, now) {
      if (!detector.call) {
        if (candidate) {
          detector.call = candidate
          detector.countDown(now)
        }
        return null
      }
      if (!stillActive) {
        if (detector.missingSince === null || now - lastMissing > longestDoubt) detector.missingSince = now
        lastMissing = now
        detector.deadline = null
        if (now - detector.missingSince < missingTime) return null
        const wasRecorded = detector.decision === 'recorded'
        detector.reset()
        return wasRecorded ? 'stop' : null
      }
      detector.missingSince = null
      if (detector.decision !== 'open') return null
      if (detector.deadline === null) detector.countDown(now)
      return isDue(now) ? start() : null
    },

    unknown(now) {
      if (detector.deadline === null) return null
      // Once more the user gets the whole time. After that silence can't keep the call from being recorded.
      if (!hasHesitated) {
        hasHesitated = true
        detector.deadline = now + countdownTime
      }
      return isDue(now) ? start() : null
    },

    countDown(now) {
      detector.decision = 'open'
      detector.deadline = now + countdownTime
      hasHesitated = false
    },

    record() {
      detector.decision = 'recorded'
      detector.deadline = null
    },

    cancel() {
      detector.decision = detector.call ? 'refused' : 'open'
      detector.deadline = null
    },

    reset() {
      detector.call = null
      detector.decision = 'open'
      detector.deadline = null
      detector.missingSince = null
    },
  }
  return detector
}
