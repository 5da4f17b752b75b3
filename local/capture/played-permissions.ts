import { existsSync, readFileSync, writeFileSync } from 'node:fs'
import type { RecordingPermission } from '#bridge/contract.ts'

/** Written down, because a Mac's capture helper is a program of its own. */
type Asked = Partial<Record<RecordingPermission, number>> & { opensSettingsForSound?: boolean }

const kinds = ['microphone', 'systemAudio', 'video'] as const

/**
 * The computer's user as far as permissions go. They allow everything; but where `TANDELO_PLAYED_PERMISSIONS` names a
 * file, nothing is allowed yet, and each permission is refused when it is asked for the first time.
 */
export function createPlayedPermissions() {
  const file = process.env.TANDELO_PLAYED_PERMISSIONS
  const read = (): Asked => (file && existsSync(file) ? JSON.parse(readFileSync(file, 'utf8')) : {})
  const write = (change: Asked) => file && writeFileSync(file, JSON.stringify({ ...read(), ...change }))

  const isAllowed = (kind: RecordingPermission) => !file || (read()[kind] ?? 0) > 1
  const wasRefused = (kind: RecordingPermission) => !isAllowed(kind) && read()[kind] === 1

  function ask(kind: RecordingPermission) {
    write({ [kind]: (read()[kind] ?? 0) + 1 })
    return isAllowed(kind)
  }

  return {
    isAllowed,
    wasRefused,
    ask,
    all: () => Object.fromEntries(kinds.map((kind) => [kind, isAllowed(kind)])),
    /** A Mac's helper asks for the system's sound. After a refusal the app opens the settings by itself. */
    askForSound() {
      const systemAudio = ask('systemAudio')
      write({ opensSettingsForSound: !systemAudio })
      return { systemAudio }
    },
    /** The app opens the system's settings. False for any other address. */
    visitSettings(address: string) {
      if (/Privacy_Microphone$|^ms-settings:privacy-microphone$/.test(address)) ask('microphone')
      else if (!/^(x-apple\.systempreferences|ms-settings):/.test(address)) return false
      else if (read().opensSettingsForSound) write({ opensSettingsForSound: false })
      else ask('video')
      return true
    },
  }
}
