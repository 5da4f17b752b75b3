/*
 * Draws a row for each recording permission, with a switch that shows what the system grants and,
 * except on Windows, a picker for the microphone. What it shows comes from the capture store,
 * which `follow` keeps up to date while the component is mounted. Choices go through
 * `settings.run` to the desktop bridge, and the bridge's answer updates the store.
 */
import { useEffect } from 'react'
import { useStore } from 'zustand'
import type { CaptureDefaults, RecordingPermission } from '#bridge/contract.ts'
import type { TextKey } from '#common/texts.ts'
import { isWindows } from '#renderer/data/platform.ts'
import { t } from '#renderer/data/texts.ts'
import { Toggle } from '#renderer/kit/toggle.tsx'
import type { Settings } from './settings.ts'
import { SettingsGroup } from './settings-group.tsx'
import { type PickerOption, SettingsPicker } from './settings-picker.tsx'
import { SettingsRow } from './settings-row.tsx'

/**
 * `kind` does double duty: it picks the switch's state out of `access` and tells `manage` which
 * permission is meant.
 */
type Permission = { kind: RecordingPermission; title: TextKey; onMac: TextKey; onWindows: TextKey }

/**
 * The rows appear in this order. On Windows only the microphone's switch can be used, so the other
 * two texts say how capturing works there instead.
 */
const permissions: Permission[] = [
  {
    kind: 'microphone',
    title: 'Microphone',
    onMac: 'Capture your voice in meetings and dictation.',
    onWindows: 'Capture your voice in meetings and dictation.',
  },
  {
    kind: 'systemAudio',
    title: 'System audio',
    onMac: 'Capture other participants’ audio in meetings.',
    onWindows:
      'System audio is captured when you start a recording; Windows has no separate permission switch.',
  },
  {
    kind: 'video',
    title: 'Video',
    onMac: 'Capture meeting windows and shared screens.',
    onWindows: 'Choose a window or screen from the recording bar when you want to capture video.',
  },
]

/** What the system lets the desktop app hear and see. Its switches lead to the system's own settings. */
export function DesktopPermissions({ settings }: { settings: Settings }) {
  // Both are null until they have been read. Until then the switches are off and disabled, and so
  // is the picker.
  const { access, defaults } = useStore(settings.capture.store)
  // These operations belong to the settings as a whole, so a change made elsewhere in them holds
  // up these controls too.
  const isBusy = useStore(settings.operations, ({ busy }) => Boolean(busy))
  // `manage` is told the kind but not the wanted state, because a switch here can't grant anything
  // itself. It moves only when an answer or a later read changes `access`.
  const { chooseMicrophone, manage, follow } = settings.capture
  // `follow` reads at once and returns the function that ends its listening, which React calls on
  // unmount. Failed reads go to `settings.tell`.
  useEffect(() => follow(settings.tell), [follow, settings])
  return (
    <SettingsGroup title={t('Permissions')}>
      {permissions.map(({ kind, title, onMac, onWindows }) => (
        <SettingsRow key={kind} title={t(title)} description={t(isWindows ? onWindows : onMac)}>
          {kind === 'microphone' && !isWindows && (
            <SettingsPicker
              label={t('Microphone source')}
              texts={{ select: t('Select microphone source') }}
              value={defaults?.microphone ?? ''}
              options={microphoneOptions(defaults)}
              disabled={isBusy || !access?.microphone}
              onChoose={(microphone) => void settings.run(() => chooseMicrophone(microphone))}
            />
          )}
          <Toggle
            label={t('{{v0}} permission', { v0: t(title) })}
            checked={access?.[kind] ?? false}
            disabled={!access?.supported || (isWindows && kind !== 'microphone')}
            pending={isBusy}
            onChange={() => void settings.run(() => manage(kind))}
          />
        </SettingsRow>
      ))}
    </SettingsGroup>
  )
}

/**
 * Works without defaults too: the list then holds the system's default alone.
 */
function microphoneOptions(defaults: CaptureDefaults | null) {
  const { microphone = '', microphones = [] } = defaults ?? {}
  const options: PickerOption<string>[] = [
    { value: '', label: t('System Default') },
    ...microphones.map(({ id, name, kind, isDefault }) => ({
      value: id,
      label: t('{{v0}}{{v1}}{{v2}}', {
        v0: isDefault ? t('Default - ') : '',
        v1: name,
        v2: kind ? ` (${kind})` : '',
      }),
    })),
  ]
  // A chosen microphone may be unplugged and so missing from the list. With `usb` chosen and only
  // `built-in` present, the picker gets System Default, `built-in` and an extra entry whose value
  // is `usb`, so the choice still has a label and isn't silently replaced.
  if (options.some(({ value }) => value === microphone)) return options
  return [...options, { value: microphone, label: t('Unavailable microphone') }]
}
