import { useEffect, useState } from 'react'
import { account } from './account.ts'
import { ofType, watchUpdates } from './events.ts'

type InsightsStatus = {
  /** The bot that answers questions about everything; null until there is one. */
  bot_id: string | null
  unread: number
  busy: boolean
}

const unknownStatus: InsightsStatus = { bot_id: null, unread: 0, busy: false }

/** The state of the insights bot, kept fresh by live events and by the window event "insights-read". */
export function useInsightsStatus(owner: string | null | undefined) {
  const [known, setKnown] = useState({ owner, status: unknownStatus })

  useEffect(() => {
    if (!owner) return
    const closing = new AbortController()
    const { signal } = closing
    let newest = 0

    async function refresh() {
      newest += 1
      const ticket = newest
      const status = await account().api<InsightsStatus>('/insights/status')
      if (ticket === newest && !signal.aborted) setKnown({ owner, status })
    }

    const stop = watchUpdates(refresh, ofType('messages', 'bots', 'runs'), true)
    // The last known status stands until the next event when this read fails.
    addEventListener('insights-read', () => void refresh().catch(() => {}), { signal })
    return () => {
      closing.abort()
      stop()
    }
  }, [owner])

  return known.owner === owner ? known.status : unknownStatus
}
