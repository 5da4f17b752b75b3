/*
 * Checks the settings sync against a fake service: the tests set what GET and PATCH of `/settings`
 * answer, then look at the locale in use, the stored settings or the number of requests. The first
 * test is about corrections that a device makes by itself, the others about a language that the
 * user chooses, including what happens when its texts, the request or the answer fail.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import { AnswerError } from '#common/answer-error.ts'
import { applyPreferences, type Preferences } from '#renderer/data/preferences.ts'
import { getLocale } from '#renderer/data/texts.ts'
import { startWorkspace } from '#renderer/workspace.test-support.ts'
import { createSettingsSync } from './settings-sync.ts'

// Importing the Polish texts fails here as a broken download would.
vi.mock('#assets/locales/pl.json', () => {
  throw new TypeError('Failed to fetch')
})

beforeEach(() => applyPreferences({ app_language: 'en' }))

test('two devices in different places don’t correct each other for ever', async () => {
  const { app, answers, countOf } = startWorkspace()
  const { sync } = createSettingsSync(app)
  const elsewhere = { timezone: 'Pacific/Kiritimati', timezone_mode: 'system' }
  let stored: object = elsewhere
  answers['GET /settings'] = () => stored
  // `elsewhere` comes last, so the language from the correction stays, but the zone is at once the
  // other device's again.
  answers['PATCH /settings'] = (correction: object) => {
    // The other device answers at once.
    stored = { ...stored, ...correction, ...elsewhere }
    return {}
  }
  // The language is corrected once, the zone each time that somebody comes to this device.
  await sync()
  await sync()
  expect(countOf('PATCH /settings')).toBe(2)
  // A sync that answers an event sends no correction although the zone differs, which is what ends
  // the exchange.
  await sync({ isAnswerToEvent: true })
  expect(countOf('PATCH /settings')).toBe(2)
})

/** An account that has chosen English, and what the service has of its settings. */
async function startInEnglish() {
  const workspace = startWorkspace()
  const stored: Preferences = { app_language: 'en', timezone: 'Asia/Tokyo', timezone_mode: 'manual' }
  // A copy, so an answer already given doesn't change when a later PATCH writes to `stored`.
  workspace.answers['GET /settings'] = () => ({ ...stored })
  workspace.answers['PATCH /settings'] = (change: object) => Object.assign(stored, change)
  const settings = createSettingsSync(workspace.app)
  await settings.sync()
  return { ...workspace, ...settings, stored }
}

test('a chosen language shows at once, and is saved with the one that the bots answer in', async () => {
  const { answers, chooseLanguage, sync, stored } = await startInEnglish()
  // Holds the save open, so that the language is seen to change before the service answers, and a
  // reading can start in between.
  const save = Promise.withResolvers<void>()
  answers['PATCH /settings'] = (change: object) => save.promise.then(() => Object.assign(stored, change))
  const chosen = chooseLanguage('de')
  await expect.poll(getLocale).toBe('de')
  // What the service still has doesn't undo it.
  const read = sync()
  save.resolve()
  await Promise.all([chosen, read])
  expect(getLocale()).toBe('de')
  expect(stored).toMatchObject({ app_language: 'de', language: 'German', timezone: 'Asia/Tokyo' })
})

// The service's refusal keeps its own message; the plain connection error is replaced by a general
// one.
test.each([
  ['that the service refuses', new AnswerError('Not now.', 503), 'Not now.'],
  [
    'that never reaches the service',
    new Error('Keine Verbindung.'),
    'Cannot connect to the Tandelo backend.',
  ],
])('a choice %s is taken back', async (_, failure, message) => {
  const { answers, chooseLanguage, store } = await startInEnglish()
  answers['PATCH /settings'] = failure
  await expect(chooseLanguage('de')).rejects.toThrow(message)
  expect(getLocale()).toBe('en')
  expect(store.getState().preferences).toMatchObject({ app_language: 'en' })
})

test('a choice whose answer got lost stays when the service has it', async () => {
  const { answers, chooseLanguage, stored } = await startInEnglish()
  // The change is stored before the failure is given, so the client sees an error for something
  // that did succeed.
  answers['PATCH /settings'] = (change: object) => {
    Object.assign(stored, change)
    return new TypeError('Failed to fetch')
  }
  await chooseLanguage('de')
  expect(getLocale()).toBe('de')
})

test('a language whose texts can’t be fetched isn’t chosen', async () => {
  const { chooseLanguage, countOf } = await startInEnglish()
  // Counted after the setup, whose own sync may already have sent a correction.
  const saved = countOf('PATCH /settings')
  await expect(chooseLanguage('pl')).rejects.toThrow('Could not load this language. Please try again.')
  expect(getLocale()).toBe('en')
  expect(countOf('PATCH /settings')).toBe(saved)
})
