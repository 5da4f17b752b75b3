import type { RecordingNavigateTarget } from '#bridge/contract.ts'
import type { Clock } from '../clock.ts'
import type { RecordingEngine } from './equipment/capture-engine.ts'
import type { MeetingDetection } from './equipment/meeting-detection.ts'
import type { CaptureAccess } from './equipment/recording-equipment.ts'
import type { RecordingController } from './recording-controller.ts'
import type { RecordingState } from './recording-state.ts'

/** What every part of desktop recording works with. There is one of it, made by the tray. */
export type RecordingParts = {
  platform: NodeJS.Platform
  apiUrl: string
  clock: Clock
  state: RecordingState
  controller: RecordingController
  engine: RecordingEngine
  detection: MeetingDetection
  access: CaptureAccess
  /** Shows in tray, overlay and window what has changed. */
  update: () => void
  /** Shows the main window with that page. */
  navigate: (target: RecordingNavigateTarget) => void
  /** An update is being installed, so nothing may begin. */
  isInstalling: () => boolean
}
