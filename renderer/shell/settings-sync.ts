import type { AppContext } from '#renderer/app/context.ts'
import { applyPreferences, type Preferences, systemPreferencePatch } from '#renderer/data/preferences.ts'

/** Applies the account's preferences and keeps those that follow the system in step with this device. */
export function createSettingsSync({ services, owner, fail }: AppContext) {
  const { api } = services
  /** Corrections that this page has sent; two devices in different places would answer each other for ever. */
  let sent = new Set<string>()

  async function sync({ isAnswerToEvent = false } = {}) {
    const account = owner()
    if (!account) return applyPreferences({})
    try {
      const preferences = await api<Preferences>('/settings')
      if (owner() !== account) return
      applyPreferences(preferences)
      const patch = systemPreferencePatch(preferences)
      const correction = JSON.stringify(patch)
      if (!Object.keys(patch).length || (isAnswerToEvent && sent.has(correction))) return
      sent.add(correction)
      await api('/settings', 'PATCH', patch)
    } catch (error) {
      if (owner() === account) fail(error)
    }
  }

  function reset() {
    sent = new Set()
  }

  return { sync, reset }
}
