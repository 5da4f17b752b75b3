import { readFile } from 'node:fs/promises'
import { basename, join } from 'node:path'
import { createMeetingWatch } from '#main/recording/detection/follow-calls.ts'
import { createSystemLook } from '#main/recording/detection/system-look.ts'
import { missingEquipment } from '#main/recording/missing-equipment.ts'
import type { RecordingEquipment, SyncRecording } from '#main/recording/recording-equipment.ts'
import type { RecordingManifest } from '#main/recording/recording-folders.ts'
import { answerAsTool, readPlayedCall, showCall } from './played-call.ts'
import { createPretendedEngine } from './pretended-engine.ts'

/** A computer that may record everything, with the played call, and an upload that brings the service no more than the recording's name. */
export function pretendEquipment(platform: NodeJS.Platform): RecordingEquipment {
  return {
    ...missingEquipment(platform),
    createEngine: createPretendedEngine,
    access: {
      recordingAccess: async () => ({ microphone: true, systemAudio: true, video: true, supported: true }),
      openRecordingSettings: async () => {},
      closePermissionGuide() {},
    },
    syncRecording,
    watchMeetings: createMeetingWatch({
      look: lookAtPlayedCall(platform),
      selectedMicrophoneName: () => '',
      automaticVideoEnabled: () => true,
    }),
  }
}

/** As a Mac or Windows would be looked at, without starting a program for each answer. */
function lookAtPlayedCall(platform: NodeJS.Platform) {
  const show = () => showCall(readPlayedCall())
  return createSystemLook({
    app: { isPackaged: false, getAppPath: () => '' },
    platform,
    env: { TANDELO_SYSTEM_TOOLS: 'played' },
    runTool: async (file, args) => answerAsTool(basename(file), args, show()),
    runCaptureHelper: async () => show().meetingWindows(),
  })
}

const syncRecording: SyncRecording = async (directory, { id, title }, { apiUrl, credentials }) => {
  const manifest: RecordingManifest = JSON.parse(await readFile(join(directory, 'manifest.json'), 'utf8'))
  const answer = await fetch(`${apiUrl}/recordings`, {
    method: 'POST',
    headers: {
      Authorization: `Bearer ${await credentials(manifest.owner, false)}`,
      'Content-Type': 'application/json',
    },
    body: JSON.stringify({ id, title, source: 'desktop', started_at: manifest.startedAt }),
  })
  if (!answer.ok) throw new Error((await answer.json()).detail)
}
