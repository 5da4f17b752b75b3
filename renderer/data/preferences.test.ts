/// <reference types="@vitest/browser-playwright" />
import { afterEach, expect, it, vi } from 'vitest'
import { cdp } from 'vitest/browser'
import type { Preferences } from './preferences.ts'

const bridge = {
  setAppLocale: vi.fn(async () => {}),
  setAppTheme: vi.fn(async () => {}),
  captureDefaults: vi.fn(),
}
// Has to come before the import below: a static import would run the module before the bridge
// exists.
vi.stubGlobal('desktop', bridge)
const { applyPreferences, microphoneConstraints, startPreferences, systemPreferencePatch } = await import(
  './preferences.ts'
)

const root = document.documentElement
// Sets up the listener for the system's scheme, without which the theme test would never see night
// fall.
await startPreferences()

function useSystemLanguages(...languages: string[]) {
  vi.spyOn(navigator, 'languages', 'get').mockReturnValue(languages)
}

async function useSystemScheme(value: 'light' | 'dark' | '') {
  await cdp().send('Emulation.setEmulatedMedia', { features: [{ name: 'prefers-color-scheme', value }] })
}

afterEach(async () => {
  vi.restoreAllMocks()
  await useSystemScheme('')
})

// Columns: preferences, the system's languages, the locale expected. The first language that has a
// match wins, even a near one: nl is passed over, and pt-PT leads to pt-BR before en gets its
// turn. A chosen language without texts, such as it, doesn't count.
it.each<[Preferences, string[], string]>([
  [{}, ['nl', 'pt-PT', 'en'], 'pt-BR'],
  [{ app_language: 'system' }, ['zh-TW'], 'zh-Hant'],
  [{ app_language: 'it' }, ['it', 'nl'], 'en'],
  [{ app_language: 'de' }, ['fr'], 'de'],
])('shows %j to a user of %j in %s', async (preferences, languages, locale) => {
  useSystemLanguages(...languages)
  await applyPreferences(preferences)
  expect(root.lang).toBe(locale)
  // The mock keeps its calls from row to row, so the last one is what matters.
  expect(bridge.setAppLocale).toHaveBeenLastCalledWith(locale)
})

// A missing theme and null follow the system like "system" does. A name that nobody knows is dark
// even by day.
it.each([
  [undefined, 'light', 'dark'],
  [null, 'light', 'dark'],
  ['system', 'light', 'dark'],
  ['light', 'light', 'light'],
  ['dark', 'dark', 'dark'],
  ['unknown', 'dark', 'dark'],
])('with the theme %s is %s by day and %s by night', async (theme, byDay, byNight) => {
  await useSystemScheme('light')
  await applyPreferences(theme === undefined ? {} : { theme })
  expect(root.dataset.theme).toBe(byDay)
  await useSystemScheme('dark')
  // Nothing is applied again here; the switch arrives as an event of the browser, at a moment of
  // its own.
  await expect.poll(() => root.dataset.theme).toBe(byNight)
  expect(bridge.setAppTheme).toHaveBeenLastCalledWith(byNight)
})

/**
 * Taken from the computer that runs the test, so that the record is in step wherever that is.
 */
const timezone = Intl.DateTimeFormat().resolvedOptions().timeZone
const inStep: Preferences = { timezone, timezone_mode: 'system', language: 'German', language_mode: 'system' }

// The second column is laid over a record that is in step, the third is the whole patch. A time
// zone set by hand is left alone, but a reply language set by hand is brought back to "system",
// even where the language itself already fits.
it.each<[string, Preferences, Preferences]>([
  ['nothing that is in step', {}, {}],
  ['another time zone', { timezone: 'Mars/Base' }, { timezone, timezone_mode: 'system' }],
  ['no time zone that was chosen by hand', { timezone: 'Mars/Base', timezone_mode: 'manual' }, {}],
  ['another reply language', { language: 'French' }, { language: 'German', language_mode: 'system' }],
  [
    'a reply language of its own',
    { language_mode: 'manual' },
    { language: 'German', language_mode: 'system' },
  ],
])('corrects %s', (_, changes, patch) => {
  expect(systemPreferencePatch({ app_language: 'de', ...inStep, ...changes })).toEqual(patch)
})

it('opens the microphone that was chosen in the desktop app, or tells that it is gone', async () => {
  // All three devices share a name, so kind and id must decide: the speaker is no input, and
  // "default" is merely an alias that would follow the system. That leaves "desk".
  const device = (kind: string, deviceId: string, label: string) => ({ kind, deviceId, label })
  vi.spyOn(navigator.mediaDevices, 'enumerateDevices').mockResolvedValue([
    device('audiooutput', 'speaker', 'Desk'),
    device('audioinput', 'default', 'Desk'),
    device('audioinput', 'desk', 'Desk'),
  ] as MediaDeviceInfo[])
  const choose = (microphone: string, microphoneName: string) =>
    bridge.captureDefaults.mockResolvedValue({ microphone, microphoneName })

  choose('', '')
  expect(await microphoneConstraints()).toBe(true)
  // The helper's id matches none of the page's devices, which proves that the name is what counts.
  choose('helper-7', 'Desk')
  expect(await microphoneConstraints()).toEqual({ deviceId: { exact: 'desk' } })
  // No device has this name, and the page must not quietly record with another one.
  choose('helper-8', 'Headset')
  await expect(microphoneConstraints()).rejects.toThrow(
    'Selected microphone unavailable. Choose System Default in Settings.',
  )
})
