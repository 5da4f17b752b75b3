import { createStore } from 'zustand/vanilla'
import type { Account } from '#renderer/data/account.ts'
import { deviceMemory } from '#renderer/data/device-memory.ts'
import {
  applyPreferences,
  deviceTimezone,
  interfaceLocale,
  type Preferences,
  replyLanguage,
  systemPreferencePatch,
} from '#renderer/data/preferences.ts'
import { fetchTexts, t } from '#renderer/data/texts.ts'
import { timeLimits, within } from '#renderer/data/time-limits.ts'
import { changeFields, createReader } from './shared-record.ts'

/** For whom this device has brought the record in line with itself, and what it was like then. */
const correctedFor = deviceMemory<unknown[]>('tandelo:corrected-preferences')

/** The account's preferences: applied here, saved one by one, and those that follow the system kept in step with it. */
export function createPreferencesSync({ id: owner, api, signal }: Account) {
  /** Null until they have been read. */
  const store = createStore<{ preferences: Preferences | null }>(() => ({ preferences: null }))
  const { refresh, during } = createReader(() => api<Preferences>('/settings'), take)
  let corrected = JSON.stringify(correctedFor.read())

  function take(preferences: Preferences) {
    store.setState({ preferences })
    return applyPreferences(preferences)
  }

  /**
   * Reads the preferences. This device corrects them after a sign-in, and when its own language or time zone has
   * changed; two in different places would else answer each other for ever.
   */
  async function sync() {
    if (!owner) return void applyPreferences({})
    const preferences = await refresh()
    const device = [owner, deviceTimezone(), navigator.languages]
    if (corrected === JSON.stringify(device)) return
    const patch = systemPreferencePatch(preferences)
    if (Object.keys(patch).length) await api('/settings', 'PATCH', patch)
    corrected = JSON.stringify(device)
    correctedFor.write(device)
  }

  /** Shows the change at once. When the service doesn't take it, what it has counts, and the promise rejects. */
  async function save(change: Preferences) {
    if (change.app_language) await fetchLanguage(change)
    const before = store.getState().preferences
    if (!before || signal.aborted) return
    const along = change.app_language ? replyLanguage(change) : {}
    await during(async () => {
      await take({ ...before, ...change, ...along })
      const { stored, failure } = await changeFields(api, '/settings', change, along)
      signal.throwIfAborted()
      if (!failure) return
      await take(stored ?? before)
      throw failure
    })
  }

  signal.addEventListener('abort', correctedFor.forget)
  return { store, sync, save }
}

async function fetchLanguage(preferences: Preferences) {
  try {
    await within(timeLimits.setting, fetchTexts(interfaceLocale(preferences)))
  } catch (error) {
    throw new Error(t('Could not load this language. Please try again.'), { cause: error })
  }
}
