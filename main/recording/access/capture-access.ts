/*
 * Reports whether microphone, system sound and video can be recorded, and asks for what is
 * lacking. On a Mac the helper's status decides; on Windows only the microphone is looked up, and
 * elsewhere nothing is supported. Requests pass one at a time through `isAsking`, prompt or open
 * the settings, and end by reading the access anew. Reads and requests both load the stored
 * defaults first.
 */
import type { Shell, SystemPreferences } from 'electron'
import type { CaptureMicrophone, RecordingAccess, RecordingPermission } from '#bridge/contract.ts'
import type { StateFile } from '../../state-file.ts'
import { t } from '../../texts.ts'
import type { CaptureHelper } from '../capture/capture-helper.ts'
import type { CaptureAccess, CaptureSettings } from '../equipment/recording-equipment.ts'
import { type CaptureChoices, createCaptureDefaults } from './capture-defaults.ts'
import type { PermissionGuide } from './permission-guide.ts'

const windowsSettings: Record<RecordingPermission, string> = {
  microphone: 'ms-settings:privacy-microphone',
  systemAudio: 'ms-settings:sound',
  video: 'ms-settings:privacy-graphicsCaptureProgrammatic',
}

type Surroundings = {
  platform: NodeJS.Platform
  file: StateFile
  helper: Pick<CaptureHelper, 'run'>
  systemPreferences: Pick<SystemPreferences, 'getMediaAccessStatus' | 'askForMediaAccess'>
  shell: Pick<Shell, 'openExternal'>
  guide: PermissionGuide
}

/** What this computer lets the app record, and how its user grants the rest. */
export function createCaptureAccess(
  surroundings: Surroundings,
): CaptureAccess & CaptureSettings & CaptureChoices {
  const { platform, file, helper, systemPreferences, shell, guide } = surroundings
  const isWindows = platform === 'win32'
  const defaults = createCaptureDefaults({
    file,
    // With the empty list on Windows, the defaults refuse every microphone id but the empty one.
    listMicrophones: async () => (isWindows ? [] : readMicrophones(await helper.run('devices'))),
  })
  let newestStatus: Promise<RecordingAccess> | undefined
  let isAsking = false

  /** Several may ask at once; the helper is started for the first of them. */
  function readStatus() {
    newestStatus ??= helper
      .run('status')
      .then(({ microphone, systemAudio, video }) => {
        // An answer with a missing or non-boolean field rejects, rather than passing for a refusal
        // by the user.
        if (![microphone, systemAudio, video].every((allowed) => typeof allowed === 'boolean'))
          throw new Error(t('Capture helper failed'))
        return { microphone, systemAudio, video, supported: true } as RecordingAccess
      })
      .finally(() => {
        // Cleared on failure too, so that the next call starts the helper again.
        newestStatus = undefined
      })
    return newestStatus
  }

  async function recordingAccess(): Promise<RecordingAccess> {
    await defaults.load()
    if (platform === 'darwin') return readStatus()
    const microphone = isWindows && systemPreferences.getMediaAccessStatus('microphone') === 'granted'
    return { microphone, systemAudio: isWindows, video: isWindows, supported: isWindows }
  }

  /** What is just being read may be from before the user's answer. */
  async function accessAfterwards() {
    // Without this wait, `readStatus` would hand out the read already under way, which may still
    // say false. Its failure doesn't matter here, as a fresh read follows.
    await newestStatus?.catch(() => {})
    return recordingAccess()
  }

  async function askForSystemAudio() {
    try {
      await helper.run('audio')
    } catch (error) {
      // The settings open even when the helper fails, but the request still rejects with the
      // helper's error.
      await guide.openRecordingSettings('systemAudio')
      throw error
    }
    if ((await accessAfterwards()).systemAudio) guide.closePermissionGuide()
    else await guide.openRecordingSettings('systemAudio')
  }

  async function ask(kind: RecordingPermission, mode: 'request' | 'manage') {
    // Resolves without waiting for a choice in the settings, so the access returned afterwards may
    // be unchanged.
    if (isWindows) return shell.openExternal(windowsSettings[kind])
    if (platform !== 'darwin') throw new Error(t('Meeting capture currently requires macOS'))
    if (mode === 'manage' || kind === 'video') return guide.openRecordingSettings(kind)
    if (kind === 'systemAudio') return askForSystemAudio()
    // Once refused, the system doesn't ask again.
    const status = systemPreferences.getMediaAccessStatus('microphone')
    if (status === 'denied' || status === 'restricted') return guide.openRecordingSettings(kind)
    await systemPreferences.askForMediaAccess('microphone')
  }

  return {
    ...guide,
    captureDefaults: defaults.captureDefaults,
    microphone: defaults.microphone,
    automaticVideoEnabled: defaults.automaticVideoEnabled,
    recordingAccess,
    async requestRecordingPermission(kind, mode = 'request') {
      // The keys serve as the list of valid kinds on every platform; an inherited name such as
      // `toString` is refused.
      if (!Object.hasOwn(windowsSettings, kind)) throw new Error(t('Invalid permission'))
      if (mode !== 'request' && mode !== 'manage') throw new Error(t('Invalid permission mode'))
      // A second request is refused, not queued. No await lies between this check and setting the
      // flag, so two can't both pass.
      if (isAsking) throw new Error(t('A permission request is already open'))
      isAsking = true
      try {
        await defaults.load()
        await ask(kind, mode)
        return await accessAfterwards()
      } finally {
        isAsking = false
      }
    },
  }
}

function readMicrophones({ microphones }: Record<string, unknown>): CaptureMicrophone[] {
  // An answer without a list is an error; an empty list is valid. Only the four named fields are
  // passed on.
  if (!Array.isArray(microphones)) throw new Error(t('Capture helper failed'))
  return microphones.map(({ id, name, kind, isDefault }) => ({ id, name, kind, isDefault }))
}
