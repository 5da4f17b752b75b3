import { useEffect, useState } from 'react'
import { useStore } from 'zustand'
import { createStore } from 'zustand/vanilla'
import type { Provisioning } from '#common/records/provisioning.ts'
import { useApi } from '#renderer/data/account.ts'
import type { Api } from '#renderer/data/create-api.ts'
import { chatErrorMessage } from '#renderer/data/error-message.ts'
import { ofType, watchUpdates } from '#renderer/data/events.ts'
import { t, useLocale } from '#renderer/data/texts.ts'
import { SetupWait } from './onboarding/setup-wait.tsx'

/**
 * In milliseconds. Nobody touches a window that only makes them wait, so that a live feed which is out would never be
 * noticed.
 */
const longestSilence = 15_000

/** Follows how the service sets up a new account's workspace, and tells once that it is ready. */
function createSetupWatch(api: Api, onReady: (bot?: string) => void) {
  const store = createStore(() => ({ error: '', isRetrying: false }))
  const set = store.setState
  let isOver = false

  const read = () => api<Provisioning>('/account/provisioning')
  const tell = (failure: unknown) => set({ error: t(chatErrorMessage(failure)) })

  function finish({ status, bot_id }: Provisioning) {
    if (status !== 'ready' || isOver) return
    isOver = true
    onReady(bot_id ?? undefined)
  }

  async function update() {
    try {
      const state = await read()
      finish(state)
      const reason = state.error || 'Workspace setup could not finish. Please try again.'
      set({ error: state.status === 'failed' ? t(reason) : '' })
    } catch (failure) {
      tell(failure)
    }
  }

  return {
    store,
    async retry() {
      set({ isRetrying: true })
      try {
        await api('/account/provisioning/retry', 'POST')
        set({ error: '' })
        // What was ready all along tells of nothing; every other state comes with its event.
        read().then(finish, () => {})
      } catch (failure) {
        tell(failure)
      }
      set({ isRetrying: false })
    },
    /** Until the returned function is called. */
    follow() {
      const stop = watchUpdates(update, ofType('provisioning'), true)
      const timer = setInterval(() => void read().then(finish, () => {}), longestSilence)
      return () => {
        isOver = true
        stop()
        clearInterval(timer)
      }
    },
  }
}

type WorkspaceSetupProps = { onReady: (bot?: string) => void; api?: Api }

/** Waits while the service sets up a new account's workspace. */
export function WorkspaceSetup({ onReady, api: given }: WorkspaceSetupProps) {
  useLocale()
  const own = useApi()
  const api = given ?? own
  const [watch] = useState(() => createSetupWatch(api, onReady))
  const { error, isRetrying } = useStore(watch.store)
  useEffect(() => watch.follow(), [watch])

  return (
    <SetupWait waitingFor={t('Setting up workspace')} spinner={30} error={error}>
      <button
        type="button"
        className="button primary large"
        // biome-ignore lint/a11y/noAutofocus: there is nothing else to do here.
        autoFocus
        disabled={isRetrying}
        onClick={() => void watch.retry()}
      >
        {isRetrying ? t('Retrying…') : t('Try again')}
      </button>
    </SetupWait>
  )
}
