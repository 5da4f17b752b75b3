import { createStore } from 'zustand/vanilla'
import type { ConnectedAccount } from '#common/records/connected-apps.ts'
import { endWith } from '#renderer/app/watch.ts'
import type { Api } from '#renderer/data/create-api.ts'
import { ofType, watchUpdates } from '#renderer/data/events.ts'
import { blockedPage } from '#renderer/data/external-links.ts'
import { timeLimits } from '#renderer/data/time-limits.ts'

/** An authorization that the user has begun and that nobody has seen the end of. */
type PendingConnection = {
  /** Also the id of the account that it leads to. */
  id: string
  slug: string
  /** In milliseconds. */
  started: number
}

type Options = {
  api: Api
  /** At least one has led to an account. */
  onCompleted: () => void
  now?: () => number
}

const longestWait = 10 * 60_000

export const isOfApp = ({ service_slug, toolkit }: ConnectedAccount, slug: string) =>
  (service_slug || toolkit?.slug) === slug

/** Waits for the authorizations that the user began on other pages, one for each app. */
export function createPendingConnections({ api, onCompleted, now = Date.now }: Options) {
  const store = createStore<{ pending: PendingConnection[] }>(() => ({ pending: [] }))
  let stop = () => {}

  function set(pending: PendingConnection[]) {
    stop()
    store.setState({ pending })
    stop = pending.length ? watch(pending) : () => {}
  }

  function watch(watched: PendingConnection[]) {
    const over = new AbortController()
    const { signal } = over
    let isChecking = false
    /** Whoever is back here has either finished or given up. */
    let isUserBack = false

    async function check() {
      if (isChecking || signal.aborted) return
      isChecking = true
      const accounts = await api<{ items: ConnectedAccount[] }>('/accounts', 'GET', undefined, {
        timeoutMs: timeLimits.read,
      }).then(
        ({ items }) => items,
        // The next event or visit asks again.
        () => undefined,
      )
      isChecking = false
      if (signal.aborted) return
      const isDone = ({ id, slug }: PendingConnection) =>
        accounts?.some(
          (account) => account.id === id && account.status === 'ACTIVE' && isOfApp(account, slug),
        )
      if (watched.some(isDone)) onCompleted()
      const kept = watched.filter((entry) => {
        if (accounts && (isUserBack || isDone(entry))) return false
        return now() - entry.started <= longestWait
      })
      if (kept.length < watched.length) set(kept)
    }

    function onReturn() {
      if (document.visibilityState === 'hidden') return
      isUserBack = true
      void check()
    }
    window.addEventListener('focus', onReturn, { signal })
    document.addEventListener('visibilitychange', onReturn, { signal })
    // A page that the browser keeps from opening leaves its user here.
    endWith(signal, blockedPage.subscribe(onReturn), watchUpdates(check, ofType('connectors'), true))
    return () => over.abort()
  }

  const known = () => store.getState().pending
  return {
    store,
    isPending: (slug: string) => known().some((entry) => entry.slug === slug),
    track(id: string, slug: string) {
      set([...known().filter((entry) => entry.slug !== slug), { id, slug, started: now() }])
    },
    drop(slug: string) {
      set(known().filter((entry) => entry.slug !== slug))
    },
    /** Ends the watch. What is still waited for stays in the store. */
    end: () => stop(),
  }
}
