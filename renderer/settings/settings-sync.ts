import { type App, app } from '#renderer/app/app.ts'
import { endWith } from '#renderer/app/watch.ts'
import { onNewSession, perAccount } from '#renderer/data/account.ts'
import { watchUpdates } from '#renderer/data/events.ts'
import { applyPreferences, type Preferences, systemPreferencePatch } from '#renderer/data/preferences.ts'

/** Applies the account's preferences and keeps those that follow the system in step with this device. */
export function createSettingsSync({ account, fail }: App) {
  const { api } = account
  /** Corrections that this page has sent; two devices in different places would answer each other for ever. */
  const sent = new Set<string>()

  async function sync({ isAnswerToEvent = false } = {}) {
    if (!account.id) return void applyPreferences({})
    try {
      const preferences = await api<Preferences>('/settings')
      void applyPreferences(preferences)
      const patch = systemPreferencePatch(preferences)
      const correction = JSON.stringify(patch)
      if (!Object.keys(patch).length || (isAnswerToEvent && sent.has(correction))) return
      sent.add(correction)
      await api('/settings', 'PATCH', patch)
    } catch (error) {
      fail(error)
    }
  }

  return { sync }
}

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
