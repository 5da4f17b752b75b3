import { join } from 'node:path'
import { systemClock } from '../../clock.ts'
import type { Electron } from '../../program.ts'
import { runTool } from '../../run-tool.ts'
import { createStateFile } from '../../state-file.ts'
import { createCaptureAccess } from '../access/capture-access.ts'
import { createPermissionGuide } from '../access/permission-guide.ts'
import { captureHelperFile, createCaptureHelper } from '../capture/capture-helper.ts'
import { createMeetingCapture } from '../capture/meeting-capture.ts'
import { createWindowsMeetingCapture } from '../capture/windows/windows-meeting-capture.ts'
import { createMeetingDetection } from '../detection/create-meeting-detection.ts'
import { createMeetingWatch } from '../detection/follow-calls.ts'
import { createSystemLook } from '../detection/system-look.ts'
import { findEncoder } from '../encoder.ts'
import { createLiveMeeting } from '../live/create-live-meeting.ts'
import { createRecordingOverlay } from '../overlay/recording-overlay.ts'
import { createSyncRecording } from '../upload/sync-recording.ts'
import { missingEquipment } from './missing-equipment.ts'
import type { RecordingEquipment } from './recording-equipment.ts'

type Surroundings = {
  electron: Electron
  platform: NodeJS.Platform
  env: NodeJS.ProcessEnv
  /** The path of a file that comes with the program. */
  file: (path: string) => string
}

/** What this computer records meetings with. */
export function createEquipment({ electron, platform, env, file }: Surroundings): RecordingEquipment {
  // Comes before anything is asked of Electron, so an unsupported system creates no helper and no
  // state file.
  if (platform !== 'darwin' && platform !== 'win32') return missingEquipment()

  const { app, shell, systemPreferences } = electron
  const clock = systemClock
  const helper = createCaptureHelper({ file: captureHelperFile(app), runTool })
  const guide = createPermissionGuide({ electron, platform, clock, helper, file })
  const access = createCaptureAccess({
    platform,
    file: createStateFile(join(app.getPath('userData'), 'recording-access.json')),
    helper,
    systemPreferences,
    shell,
    guide,
  })
  // Both are taken off the object and called alone later, so they must not rely on `this`.
  const { microphone, automaticVideoEnabled } = access
  const look = createSystemLook({ app, platform, env, runTool, runCaptureHelper: helper.run })
  // Looked up once, and undefined when no FFmpeg exists in the places searched. That doesn't stop
  // the equipment from being made: the Windows engine and the upload receive the undefined value.
  const encoder = findEncoder(app, { env, platform })
  const shared = { clock, lookForCalls: look, createLiveMeeting }
  return {
    createEngine:
      platform === 'darwin'
        ? createMeetingCapture({ ...shared, helper, microphone })
        : createWindowsMeetingCapture({ ...shared, electron, file, encoder }),
    detection: createMeetingDetection(),
    access,
    settings: access,
    createOverlay: createRecordingOverlay({ electron, platform, file }),
    syncRecording: createSyncRecording({ encoder }),
    watchMeetings: createMeetingWatch({
      look,
      // Asks anew at each call, so the watch isn't tied to the microphone that was selected when
      // the equipment was made.
      selectedMicrophoneName: () => microphone().name,
      automaticVideoEnabled,
    }),
  }
}
