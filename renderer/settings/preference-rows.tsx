/*
 * Draws the settings rows for notifications, haptics, appearance, language and timezone.
 * PreferenceRows reads the preferences and the busy state from the settings' stores and hands
 * them, with save, to the last three. Those keep no choice themselves: they call save and show
 * what the store then holds. Haptics goes its own way, through functions of the phone kit, and
 * takes no part in save.
 */
import { useState, useSyncExternalStore } from 'react'
import { useStore } from 'zustand'
import { isAppLanguage, locales } from '#common/locales.ts'
import { deviceTimezone, type Preferences } from '#renderer/data/preferences.ts'
import { t } from '#renderer/data/texts.ts'
import { areHapticsOn, turnHaptics } from '#renderer/kit/phone/mobile-feedback.ts'
import { Toggle } from '#renderer/kit/toggle.tsx'
import { DesktopNotifications, WebNotificationSounds } from './notification-rows.tsx'
import type { Settings } from './settings.ts'
import { SettingsPicker } from './settings-picker.tsx'
import { SettingsRow } from './settings-row.tsx'
import { readableTimezone, TimezonePicker } from './timezone-picker.tsx'

type PreferenceRowsProps = { settings: Settings; isDesktop: boolean; mobile: boolean }

/** How the app looks and speaks, and how it calls its user. */
export function PreferenceRows({ settings, isDesktop, mobile }: PreferenceRowsProps) {
  const preferences = useStore(settings.preferences.store, (state) => state.preferences)
  const isBusy = useStore(settings.operations, ({ busy }) => Boolean(busy))
  // Before the preferences are read, an empty object lets the rows show their defaults, and
  // isLoaded keeps their controls disabled. It also tells that state from preferences that are
  // loaded but empty.
  const shown = {
    preferences: preferences ?? {},
    isLoaded: Boolean(preferences),
    isBusy,
    save: settings.save,
  }
  return (
    <>
      {isDesktop ? <DesktopNotifications /> : <WebNotificationSounds />}
      {mobile && <Haptics />}
      <Appearance {...shown} />
      <Language {...shown} />
      <Timezone {...shown} mobile={mobile} />
    </>
  )
}

type PreferenceProps = {
  preferences: Preferences
  isLoaded: boolean
  isBusy: boolean
  save: (change: Preferences) => Promise<void>
}

function Haptics() {
  // The function itself is passed, so React calls it once, at the first render.
  const [isOn, setOn] = useState(areHapticsOn)
  function change(value: boolean) {
    turnHaptics(value)
    // Reads the setting back instead of taking the value for granted, so the toggle shows what
    // really holds.
    setOn(areHapticsOn())
  }
  return (
    <SettingsRow title={t('Haptics')}>
      <Toggle label={t('Haptics')} checked={isOn} onChange={change} />
    </SettingsRow>
  )
}

function Appearance({ preferences, isLoaded, isBusy, save }: PreferenceProps) {
  // Needed only for the label of the first option, such as "System · Dark". The subscription
  // changes it when the system switches its scheme while the settings are open.
  const isDark = useSyncExternalStore(subscribeScheme, () => darkScheme.matches)
  return (
    <SettingsRow title={t('Appearance')}>
      <SettingsPicker
        label={t('Appearance')}
        texts={{ select: t('Select appearance') }}
        value={preferences.theme ?? 'system'}
        disabled={isBusy || !isLoaded}
        options={[
          { value: 'system', label: t('System · {{v0}}', { v0: isDark ? t('Dark') : t('Light') }) },
          { value: 'light', label: t('Light') },
          { value: 'dark', label: t('Dark') },
        ]}
        onChoose={(theme) => void save({ theme })}
      />
    </SettingsRow>
  )
}

/**
 * A missing language, or one that isAppLanguage doesn't accept, is shown as 'system'.
 */
function Language({ preferences: { app_language }, isLoaded, isBusy, save }: PreferenceProps) {
  return (
    <SettingsRow title={t('Language')}>
      <SettingsPicker
        label={t('Language')}
        texts={{
          select: t('Select language'),
          search: t('Search language'),
          close: t('Close language picker'),
        }}
        value={isAppLanguage(app_language) ? app_language : 'system'}
        disabled={isBusy || !isLoaded}
        options={[
          { value: 'system', label: t('System') },
          ...locales.map(({ code, name, english }) => ({ value: code, label: name, detail: english })),
        ]}
        onChoose={(language) => void save({ app_language: language })}
      />
    </SettingsRow>
  )
}

function Timezone({ preferences, isLoaded, isBusy, save, mobile }: PreferenceProps & { mobile: boolean }) {
  const detected = deviceTimezone()
  // Only 'manual' counts as a choice of one's own; a record without a mode follows the device.
  const isAutomatic = preferences.timezone_mode !== 'manual'
  // With || an empty zone also falls back to the device's.
  const chosen = preferences.timezone || detected
  // Saves the zone along with the mode, so the record names a real zone also while it follows the
  // device.
  const follow = () => save({ timezone: detected, timezone_mode: 'system' })
  // The toggle calls this with the zone in chosen when it is turned off. With no zone stored and
  // Europe/Berlin detected, that saves Europe/Berlin as 'manual', and the picker appears with it.
  const choose = (timezone: string) => save({ timezone, timezone_mode: 'manual' })
  // On a phone the toggle decides between the two modes, and the picker shows only for a manual
  // zone. Elsewhere the picker stands alone and offers 'system' itself, which leads to follow().
  return (
    <>
      {mobile && (
        <SettingsRow
          title={t('Set timezone automatically')}
          description={t('Follow this device’s timezone.')}
        >
          <Toggle
            label={t('Set timezone automatically')}
            checked={isAutomatic}
            disabled={!isLoaded}
            pending={isBusy}
            onChange={(automatic) => void (automatic ? follow() : choose(chosen))}
          />
        </SettingsRow>
      )}
      <SettingsRow title={t('Timezone')}>
        {mobile && isAutomatic ? (
          <span className="value">{readableTimezone(detected)}</span>
        ) : (
          <TimezonePicker
            value={isAutomatic ? 'system' : (preferences.timezone ?? 'system')}
            detected={detected}
            disabled={isBusy || !isLoaded}
            onChoose={(zone) => void (zone === 'system' ? follow() : choose(zone))}
          />
        )}
      </SettingsRow>
    </>
  )
}

/**
 * One query for the whole module. Appearance stands above it but reads it only while rendering,
 * when the module has long been evaluated.
 */
const darkScheme = matchMedia('(prefers-color-scheme: dark)')

/**
 * Kept outside the component so that it stays the same function; React would otherwise unsubscribe
 * and subscribe again at each render.
 */
function subscribeScheme(listener: () => void) {
  darkScheme.addEventListener('change', listener)
  return () => darkScheme.removeEventListener('change', listener)
}
