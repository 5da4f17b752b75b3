import { createStore } from 'zustand/vanilla'
import { statusOf } from '#common/answer-error.ts'
import type { AppLanguage } from '#common/locales.ts'
import { type App, app } from '#renderer/app/app.ts'
import { endWith } from '#renderer/app/watch.ts'
import { onNewSession, perAccount } from '#renderer/data/account.ts'
import { BACKEND_CONNECTION_ERROR } from '#renderer/data/client.ts'
import { watchUpdates } from '#renderer/data/events.ts'
import {
  applyPreferences,
  interfaceLocale,
  type Preferences,
  systemPreferencePatch,
} from '#renderer/data/preferences.ts'
import { fetchTexts, t } from '#renderer/data/texts.ts'
import { lateError, timeLimits, within } from '#renderer/data/time-limits.ts'

/** Applies the account's preferences and keeps those that follow the system in step with this device. */
export function createSettingsSync({ account, fail }: App) {
  const { api, signal } = account
  /** Null until they have been read. */
  const store = createStore<{ preferences: Preferences | null }>(() => ({ preferences: null }))
  /** Corrections that this page has sent; two devices in different places would answer each other for ever. */
  const sent = new Set<string>()
  /** What is read while a save is under way may be older than the save. */
  let saving: Promise<void> | undefined
  let saves = 0

  function take(preferences: Preferences) {
    store.setState({ preferences })
    return applyPreferences(preferences)
  }

  async function sync({ isAnswerToEvent = false } = {}) {
    if (!account.id) return void applyPreferences({})
    await saving
    const savesBefore = saves
    try {
      const preferences = await api<Preferences>('/settings')
      if (saves !== savesBefore) return sync({ isAnswerToEvent })
      void take(preferences)
      const patch = systemPreferencePatch(preferences)
      const correction = JSON.stringify(patch)
      if (!Object.keys(patch).length || (isAnswerToEvent && sent.has(correction))) return
      sent.add(correction)
      await api('/settings', 'PATCH', patch)
    } catch (error) {
      fail(error)
    }
  }

  /** Whether a save that got no answer has arrived all the same. */
  async function hasArrived(app_language: AppLanguage) {
    const stored = await api<Preferences>('/settings').catch(() => null)
    return stored?.app_language === app_language
  }

  /** Shows the language at once, and the former one again when the service doesn't take it. */
  async function saveLanguage(app_language: AppLanguage, before: Preferences) {
    const chosen = { ...before, app_language }
    const patch = systemPreferencePatch(chosen)
    await take({ ...chosen, ...patch })
    try {
      await api('/settings', 'PATCH', { app_language, ...patch }, { timeoutMs: timeLimits.setting })
    } catch (error) {
      const isUncertain = statusOf(error) === undefined
      if (signal.aborted || (isUncertain && (await hasArrived(app_language)))) return
      signal.throwIfAborted()
      await take(before)
      // The error speaks the language that was just taken back.
      throw isUncertain ? new Error(BACKEND_CONNECTION_ERROR, { cause: error }) : error
    }
  }

  /** Rejects, with everything as it was, when the language's texts can't be fetched or it can't be saved. */
  async function chooseLanguage(app_language: AppLanguage) {
    try {
      await within(timeLimits.setting, fetchTexts(interfaceLocale({ app_language })), () => {
        throw lateError()
      })
    } catch (error) {
      throw new Error(t('Could not load this language. Please try again.'), { cause: error })
    }
    const before = store.getState().preferences
    if (!before || signal.aborted) return
    saves += 1
    const save = saveLanguage(app_language, before)
    saving = save.catch(() => {})
    await save
  }

  return { store, sync, chooseLanguage }
}

export type SettingsSync = ReturnType<typeof createSettingsSync>

/** The settings of whoever is signed in now. */
export const settingsSync = perAccount(
  () => createSettingsSync(app()),
  ({ sync }) => {
    const { account, store } = app()
    const { signal } = account
    void sync()
    addEventListener('languagechange', () => void sync(), { signal })
    endWith(
      signal,
      onNewSession(() => void (signal.aborted || sync())),
      watchUpdates(
        (batch) => sync({ isAnswerToEvent: batch !== null }),
        ({ event_type }) => event_type === 'settings',
      ),
      store.subscribe(({ selected }, { selected: before }) => {
        if (selected && selected !== before) void sync()
      }),
    )
  },
)
