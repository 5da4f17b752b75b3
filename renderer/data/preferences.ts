import { type LocaleCode, locales, resolveLocale } from '#common/locales.ts'
import { desktop } from './desktop.ts'
import { deviceMemory } from './device-memory.ts'
import { getLocale, setLocale, t } from './texts.ts'

/** What the user chose in the settings, as the service keeps it. */
export type Preferences = {
  /** "system", "light" or "dark"; null where nobody has chosen yet. */
  theme?: string | null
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

/** The last account's look, so that a reload begins with it; gone once that account has signed out. */
const look = deviceMemory<Pick<Preferences, 'theme' | 'app_language'>>('tandelo:preferences')
let applied: Preferences = look.read() ?? {}

function remember({ theme, app_language }: Preferences) {
  if (theme || app_language) look.write({ theme, app_language })
  else look.forget()
}

/** The language in which the interface shows with these preferences. */
export function interfaceLocale({ app_language }: Preferences): LocaleCode {
  return resolveLocale(app_language, navigator.languages ?? [navigator.language])
}

function applyTheme({ theme }: Preferences) {
  const isLight = theme === 'light' || ((theme ?? 'system') === 'system' && lightScheme.matches)
  document.documentElement.dataset.theme = isLight ? 'light' : 'dark'
  // The main process follows when it can; the page never depends on it.
  desktop?.setAppTheme?.(isLight ? 'light' : 'dark').catch(() => {})
}

async function applyLanguage(preferences: Preferences) {
  try {
    await setLocale(interfaceLocale(preferences))
  } catch (error) {
    // The language stays as it is. The next time that preferences are applied, it is asked for again.
    console.warn('Could not fetch the texts of the chosen language.', error)
  }
  const locale = getLocale()
  document.documentElement.lang = locale
  desktop?.setAppLocale(locale).catch(() => {})
}

/** Makes the interface language and the colour theme take effect, in the page and in the desktop app. */
export function applyPreferences(preferences: Preferences) {
  applied = preferences
  remember(preferences)
  applyTheme(preferences)
  return applyLanguage(preferences)
}

/** Begins with the look that this device remembers, and follows the system's switches of the scheme. */
export function startPreferences() {
  lightScheme.addEventListener('change', () => applyTheme(applied))
  applyTheme(applied)
  return applyLanguage(applied)
}

export function deviceTimezone() {
  return Intl.DateTimeFormat().resolvedOptions().timeZone
}

/** Bots answer in the language of the interface. */
export function replyLanguage(preferences: Preferences) {
  const locale = interfaceLocale(preferences)
  return { language: locales.find(({ code }) => code === locale)?.english, language_mode: 'system' }
}

/** What the saved record must change so that time zone and reply language follow this device; often nothing. */
export function systemPreferencePatch(preferences: Preferences): Preferences {
  const timezone = deviceTimezone()
  const reply = replyLanguage(preferences)
  const followsZone = preferences.timezone_mode !== 'manual' && preferences.timezone !== timezone
  const isOtherLanguage =
    preferences.language !== reply.language || preferences.language_mode !== reply.language_mode
  return { ...(followsZone && { timezone, timezone_mode: 'system' }), ...(isOtherLanguage && reply) }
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
