/*
 * Offers the same equipment as a real system, but with nothing behind it. What would begin or
 * change a capture rejects with a message for the user, while what ends or tidies up succeeds
 * quietly, so callers need no special case.
 */
import type { RecordingAccess } from '#bridge/contract.ts'
import { t } from '../../texts.ts'
import { createMeetingDetection } from '../detection/create-meeting-detection.ts'
import type { RecordingEngine } from './capture-engine.ts'
import type { RecordingEquipment } from './recording-equipment.ts'

const unsupported: RecordingAccess = { microphone: false, systemAudio: false, video: false, supported: false }

/** For computers that have nothing to record with. Whoever tries is told; recordings of other times stay as they are. */
export function missingEquipment(): RecordingEquipment {
  // Makes a new rejection at each call. One made in advance and shared would count as unhandled
  // before anybody had asked for anything.
  const refuse = () => Promise.reject(new Error(t('Capture helper failed')))

  return {
    createEngine: (): RecordingEngine => ({
      start: refuse,
      // Nothing ever records here, so stopping is already done and must not fail.
      stop: async () => {},
      pause: refuse,
      resume: refuse,
      confirmCountdown() {},
      complete: async () => {},
      forget: async () => {},
      videoEnabled: false,
      sourceKind: 'window',
      microphoneEnabled: true,
      systemEnabled: true,
      microphoneName: 'System default microphone',
      chooseWindow: refuse,
      selectWindow: refuse,
      selectDetected: refuse,
      changeVideo: refuse,
      changeAudio: refuse,
      audioOnly() {},
      forgetUser() {},
    }),
    access: {
      recordingAccess: async () => unsupported,
      openRecordingSettings: refuse,
      closePermissionGuide() {},
    },
    settings: { captureDefaults: refuse, requestRecordingPermission: refuse },
    detection: createMeetingDetection(),
    createOverlay: () => ({ update() {}, audioLevel() {}, isChatOpen: () => false, destroy() {} }),
    // Rejects rather than resolves, so that a recording left in its folder isn't taken for
    // uploaded.
    syncRecording: () => Promise.reject(new Error(t('Recording upload failed. Local files retained.'))),
    // The caller still gets a function to end the watch with, though it has nothing to do.
    watchMeetings: () => () => {},
  }
}
