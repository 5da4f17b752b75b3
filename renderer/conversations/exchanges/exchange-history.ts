import { createStore } from 'zustand/vanilla'
import type { ExchangeMessage, ExchangePage } from '#common/records/exchange-message.ts'
import { compareText } from '#renderer/data/compare-text.ts'
import { t } from '#renderer/data/texts.ts'

type ExchangeState = {
  /** Oldest first. */
  messages: readonly ExchangeMessage[]
  /** Where earlier messages go on; null when there are none. */
  olderCursor: string | null
  error: string
  isLoadingOlder: boolean
}

const empty: ExchangeState = { messages: [], olderCursor: null, error: '', isLoadingOlder: false }

/** What two bots wrote to each other. `read` gets the page before a cursor, or the newest one. */
export function createExchangeHistory(read: (before?: string) => Promise<ExchangePage>) {
  const store = createStore<ExchangeState>(() => empty)
  let isLoaded = false

  async function refresh() {
    try {
      const page = await read()
      store.setState(({ messages, olderCursor }) => {
        const known = new Set(messages.map(({ id }) => id))
        // After a long sleep there may be more news than a page holds: the rest is reached from there.
        const isBeyondKnown = page.messages.length > 0 && !page.messages.some(({ id }) => known.has(id))
        const startsAnew = !isLoaded || isBeyondKnown
        return {
          messages: merge(startsAnew ? [] : messages, page.messages),
          olderCursor: startsAnew ? page.older_cursor : olderCursor,
          error: '',
        }
      })
      isLoaded = true
    } catch (error) {
      store.setState({ error: wordingOf(error, t('Could not load exchange')) })
    }
  }

  /** Adds the page before. `beforeChange` runs right before they are in the list. */
  async function loadOlder(beforeChange: () => void) {
    const { olderCursor: cursor, isLoadingOlder } = store.getState()
    if (!cursor || isLoadingOlder) return
    store.setState({ isLoadingOlder: true })
    try {
      const page = await read(cursor)
      const { messages, olderCursor } = store.getState()
      // Meanwhile the list may have begun anew elsewhere.
      if (olderCursor !== cursor) return
      beforeChange()
      const known = new Set(messages.map(({ id }) => id))
      store.setState({
        messages: [...page.messages.filter(({ id }) => !known.has(id)), ...messages],
        olderCursor: page.older_cursor,
      })
    } catch (error) {
      store.setState({ error: wordingOf(error, t('Could not load older messages')) })
    } finally {
      store.setState({ isLoadingOlder: false })
    }
  }

  return { store, refresh, loadOlder }
}

function merge(shown: readonly ExchangeMessage[], newest: readonly ExchangeMessage[]) {
  const byId = new Map([...shown, ...newest].map((message) => [message.id, message]))
  return [...byId.values()].sort((a, b) => compareText(a.created_at, b.created_at))
}

function wordingOf(error: unknown, otherwise: string) {
  return (error instanceof Error && error.message) || otherwise
}
