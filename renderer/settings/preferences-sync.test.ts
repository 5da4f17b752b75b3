/*
 * Checks how the preferences on the page, in the sync's store and on the service are kept in step.
 * startInEnglish gives each test an account and a stored object that plays the service's record:
 * GET reads it and PATCH merges into it. Tests change stored directly to act as another device,
 * and replace the PATCH answer to delay, refuse or alter a save. Each one calls sync() before it
 * saves, as a sign-in would.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import { AnswerError } from '#common/answer-error.ts'
import { applyPreferences, type Preferences } from '#renderer/data/preferences.ts'
import { getLocale } from '#renderer/data/texts.ts'
import { startAccount } from '#renderer/workspace.test-support.ts'
import { createPreferencesSync } from './preferences-sync.ts'

// Makes only the Polish texts fail to load, as a broken connection would; the last test needs
// that. Vitest moves this call above the imports.
vi.mock('#assets/locales/pl.json', () => {
  throw new TypeError('Failed to fetch')
})

// Storage and the page's language outlive a single test, so each one begins with empty storage and
// in English. The return lets Vitest wait until the language is applied.
beforeEach(() => {
  localStorage.clear()
  return applyPreferences({ app_language: 'en' })
})

/** An account that has chosen English, and what the service has of its settings. */
function startInEnglish() {
  const started = startAccount()
  const stored: Preferences = { app_language: 'en', timezone: 'Asia/Tokyo', timezone_mode: 'manual' }
  // Answers with copies, so that nothing the sync does to an answer can change the service's
  // record.
  started.answers['GET /settings'] = () => ({ ...stored })
  started.answers['PATCH /settings'] = (change: object) => ({ ...Object.assign(stored, change) })
  return { ...started, ...createPreferencesSync(started.account), stored }
}

test('a device corrects the record at a sign-in and when it changes itself, and never another device', async () => {
  const { sync, stored, countOf, end } = startInEnglish()
  // Differs from this device in both zone and language, and with the mode 'system' the zone is the
  // device's to correct.
  const elsewhere = { timezone: 'Pacific/Kiritimati', timezone_mode: 'system', language: 'French' }
  Object.assign(stored, elsewhere)
  await sync()
  expect(stored).toMatchObject({
    timezone: Intl.DateTimeFormat().resolvedOptions().timeZone,
    language: 'English',
  })
  // The other device signs in.
  Object.assign(stored, elsewhere)
  // The record differs again, but this device hasn't changed since its own correction, so it
  // leaves the record alone. Two devices would otherwise overwrite each other in turn.
  await sync()
  // Stands for a reloaded page: a new sync object has nothing of what the first one held in
  // memory.
  const afterReload = createPreferencesSync(startAccount().account)
  await afterReload.sync()
  expect(countOf('PATCH /settings')).toBe(1)

  // Now the device itself changes, through the browser's languages, and that allows a second
  // correction.
  vi.spyOn(navigator, 'languages', 'get').mockReturnValue(['en-GB'])
  await sync()
  expect(countOf('PATCH /settings')).toBe(2)
  end()
  Object.assign(stored, elsewhere)
  // A new sign-in after the end of the last one corrects the record again, once.
  const again = startInEnglish()
  await again.sync()
  expect(again.countOf('PATCH /settings')).toBe(1)
})

test('a chosen language shows at once, and is saved with the one that the bots answer in', async () => {
  const { answers, save, sync, stored } = startInEnglish()
  await sync()
  // Holds the PATCH open until the test resolves it, so that what happens during a save can be
  // looked at.
  const saving = Promise.withResolvers<void>()
  answers['PATCH /settings'] = (change: object) => saving.promise.then(() => Object.assign(stored, change))
  const chosen = save({ app_language: 'de' })
  // Polled, because the texts load asynchronously. The save can't have ended yet, since saving is
  // still unresolved.
  await expect.poll(getLocale).toBe('de')
  // What the service still has doesn't undo it.
  const read = sync()
  saving.resolve()
  await Promise.all([chosen, read])
  expect(getLocale()).toBe('de')
  // Only app_language was chosen; language was sent along to match it, and the zone set by hand
  // stayed.
  expect(stored).toMatchObject({ app_language: 'de', language: 'German', timezone: 'Asia/Tokyo' })
})

test('a choice that another device makes during a failing save counts', async () => {
  const { answers, save, sync, stored } = startInEnglish()
  await sync()
  const saving = Promise.withResolvers<void>()
  answers['PATCH /settings'] = () => saving.promise.then(() => new AnswerError('Not now.', 422))
  const chosen = save({ theme: 'light' })
  // Checked without waiting: a theme shows within the call to save.
  expect(document.documentElement.dataset.theme).toBe('light')
  // Another device chooses dark while this save is still open. Going back to the state before the
  // save would miss it, so the end result has to come from the service.
  stored.theme = 'dark'
  const read = sync()
  saving.resolve()
  await expect(chosen).rejects.toThrow('Not now.')
  await read
  expect(document.documentElement.dataset.theme).toBe('dark')
})

// The failures are a refusal by the service, an error without any answer, and an answer that
// succeeds but lacks the choice. Each has its own message; the text of a plain Error isn't shown
// to the user.
test.each([
  ['that the service refuses', new AnswerError('Not now.', 503), 'Not now.'],
  [
    'that never reaches the service',
    new Error('Keine Verbindung.'),
    'Cannot connect to the Tandelo backend.',
  ],
  ['that an answer only claims to have taken', {}, 'Something went wrong. Please try again.'],
])('a choice %s is taken back', async (_, failure, message) => {
  const { answers, save, sync, store } = startInEnglish()
  await sync()
  // This replaces the answer that merges into stored, so the service's record still says 'en' in
  // all three cases.
  answers['PATCH /settings'] = failure
  await expect(save({ app_language: 'de' })).rejects.toThrow(message)
  expect(getLocale()).toBe('en')
  expect(store.getState().preferences).toMatchObject({ app_language: 'en' })
})

test('what the service has instead of a choice counts', async () => {
  const { answers, save, sync, stored } = startInEnglish()
  await sync()
  // The service takes dark whatever it is asked for. Its answer counts as a failure of the choice,
  // yet its value is what the page then shows.
  answers['PATCH /settings'] = () => ({ ...Object.assign(stored, { theme: 'dark' }) })
  await expect(save({ theme: 'light' })).rejects.toThrow('Something went wrong. Please try again.')
  expect(document.documentElement.dataset.theme).toBe('dark')
  // The zone is the same, and was to follow the device from now on.
  const following = save({ timezone: 'Asia/Tokyo', timezone_mode: 'system' })
  // PATCH still leaves the mode at 'manual'. The zones are equal, so the mode alone has to make
  // the save fail.
  await expect(following).rejects.toThrow('Something went wrong. Please try again.')
})

test('a choice to follow the system counts also where the record then leaves it out', async () => {
  const { answers, save, sync, stored } = startInEnglish()
  stored.theme = 'dark'
  await sync()
  // The service drops the field and answers null. A missing theme means the same as 'system', so
  // the save succeeds.
  answers['PATCH /settings'] = () => {
    delete stored.theme
    return null
  }
  await save({ theme: 'system' })
  // This light is the scheme of the browser that runs the test, no longer the dark of the record.
  expect(document.documentElement.dataset.theme).toBe('light')
})

test('a choice whose answer got lost stays when the service has it', async () => {
  const { answers, save, sync, stored } = startInEnglish()
  await sync()
  // Stores the change and then fails as if the connection broke on the way back, so only the
  // service's record can tell that the choice was taken.
  answers['PATCH /settings'] = (change: object) => {
    Object.assign(stored, change)
    return new TypeError('Failed to fetch')
  }
  await save({ app_language: 'de' })
  expect(getLocale()).toBe('de')
})

test('a language whose texts can’t be fetched isn’t chosen', async () => {
  const { save, sync, countOf } = startInEnglish()
  await sync()
  // The sync may have saved something of its own already, so the count is compared with this one
  // and not with zero.
  const saved = countOf('PATCH /settings')
  await expect(save({ app_language: 'pl' })).rejects.toThrow(
    'Could not load this language. Please try again.',
  )
  expect(getLocale()).toBe('en')
  // Nothing was sent: the texts have to be there before the choice is saved, or the account would
  // hold a language that this page can't show.
  expect(countOf('PATCH /settings')).toBe(saved)
})
