import { useEffect, useState } from 'react'
import { useStore } from 'zustand'
import type { ConnectedAccount } from '#common/records/connected-apps.ts'
import { app } from '#renderer/app/app.ts'
import { showFailureToast } from '#renderer/app/failure-toast.ts'
import { useApi } from '#renderer/data/account.ts'
import { watchUpdates } from '#renderer/data/events.ts'
import { t } from '#renderer/data/texts.ts'
import { useIsShown } from '#renderer/kit/use-is-shown.ts'
import { createTriggerRouting, type RecipientChange, type TriggerKey } from './trigger-routing.ts'

/** Who hears of what, kept up to date for as long as a view is there and `isWanted`. */
export function useTriggerRouting(accounts: readonly ConnectedAccount[], isWanted: boolean) {
  const api = useApi()
  const [routing] = useState(() => createTriggerRouting(api))
  const state = useStore(routing.store)
  const ids = accounts.map(({ id }) => id).join()

  // biome-ignore lint/correctness/useExhaustiveDependencies: other accounts have other triggers.
  useEffect(() => {
    if (!isWanted) return
    void routing.refresh()
    return watchUpdates(routing.refresh)
  }, [routing, isWanted, ids])

  const [owner] = useState(app)
  const isShown = useIsShown()

  async function save(key: TriggerKey, changes: RecipientChange[]): Promise<boolean> {
    const isSaved = await routing.save(key, changes)
    const failure = routing.failureOf(key)
    // Its row can't tell any more.
    if (failure && !isShown.current) {
      showFailureToast(owner, new Error(failure.error), {
        text: t('Triggers'),
        retry: () => save(key, changes),
      })
    }
    return isSaved
  }

  return { state, refresh: routing.refresh, save }
}
