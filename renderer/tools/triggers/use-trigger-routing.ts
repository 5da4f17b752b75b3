import { useEffect, useState } from 'react'
import { useStore } from 'zustand'
import type { ConnectedAccount } from '#common/records/connected-apps.ts'
import { useApi } from '#renderer/data/account.ts'
import { watchUpdates } from '#renderer/data/events.ts'
import { createTriggerRouting } from './trigger-routing.ts'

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

  return { routing, state }
}
