import { type LocaleCode, locales, resolveLocale } from '#common/locales.ts'
import { desktop } from './desktop.ts'
import { setLocale, t } from './texts.ts'

/** What the user chose in the settings, as the service keeps it. */
export type Preferences = {
  /** "system", "light" or "dark". */
  theme?: string
  /** "system" or a locale code. */
  app_language?: string
  /** English name of the language in which the bots answer. */
  language?: string
  language_mode?: string
  timezone?: string
  timezone_mode?: string
  disabled_tools?: string[]
}

const lightScheme = matchMedia('(prefers-color-scheme: light)')
let applied: Preferences = {}

function interfaceLocale({ app_language }: Preferences): LocaleCode {
  return resolveLocale(app_language, navigator.languages ?? [navigator.language])
}

/** Makes the interface language and the colour theme take effect, in the page and in the desktop app. */
export function applyPreferences(preferences: Preferences) {
  applied = preferences
  const locale = interfaceLocale(preferences)
  setLocale(locale)
  const { theme = 'system' } = preferences
  const isLight = theme === 'light' || (theme === 'system' && lightScheme.matches)
  const root = document.documentElement
  root.lang = locale
  root.dataset.theme = isLight ? 'light' : 'dark'
  // The main process follows when it can; the page never depends on it.
  desktop?.setAppLocale(locale).catch(() => {})
  desktop?.setAppTheme?.(isLight ? 'light' : 'dark').catch(() => {})
}

/** Applies the system's language and scheme until an account's own arrive, and follows the system's switches. */
export function followSystemPreferences() {
  applyPreferences(applied)
  const follow = () => applyPreferences(applied)
  lightScheme.addEventListener('change', follow)
  return () => lightScheme.removeEventListener('change', follow)
}

/** What the saved record must change so that time zone and reply language follow this device; often nothing. */
export function systemPreferencePatch(preferences: Preferences): Preferences {
  const { timeZone } = Intl.DateTimeFormat().resolvedOptions()
  const locale = interfaceLocale(preferences)
  const language = locales.find(({ code }) => code === locale)?.english
  const patch: Preferences = {}
  if (preferences.timezone_mode !== 'manual' && preferences.timezone !== timeZone) {
    patch.timezone = timeZone
    patch.timezone_mode = 'system'
  }
  if (preferences.language !== language || preferences.language_mode !== 'system') {
    patch.language = language
    patch.language_mode = 'system'
  }
  return patch
}

/** Which microphone the page opens: any, or exactly the one chosen in the desktop app. */
export async function microphoneConstraints(): Promise<true | MediaTrackConstraints> {
  const defaults = await desktop?.captureDefaults?.()
  if (!defaults?.microphone) return true
  const devices = await navigator.mediaDevices.enumerateDevices()
  // The capture helper's device ids differ from the page's; the names are the same.
  const chosen = devices.find(
    ({ kind, deviceId, label }) =>
      kind === 'audioinput' && deviceId !== 'default' && label === defaults.microphoneName,
  )
  if (!chosen) throw new Error(t('Selected microphone unavailable. Choose System Default in Settings.'))
  return { deviceId: { exact: chosen.deviceId } }
}
