import type { MeetingDetection } from '../equipment/meeting-detection.ts'
import { createAutoRecordingSource } from './auto-recording-source.ts'
import { matchingCalendarEvent } from './calendar-match.ts'
import { callTitle, capturedMeetingTitle } from './captured-title.ts'
import { createMeetingDetector } from './meeting-detector.ts'

export const createMeetingDetection = (): MeetingDetection => ({
  detector: createMeetingDetector(),
  autoSource: createAutoRecordingSource(),
  matchingCalendarEvent,
  capturedMeetingTitle,
  callTitle,
})
