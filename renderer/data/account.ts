import type { Session } from '@supabase/auth-js'
import { useState } from 'react'
import { useStore } from 'zustand'
import { createStore } from 'zustand/vanilla'
import { onSession } from './client.ts'
import { type Api, apiOf } from './create-api.ts'

/** One user of this page, from the sign-in until somebody else or nobody is signed in. */
export type Account = {
  /** Null while nobody is signed in; that is an account too. */
  readonly id: string | null
  /** Who it is, and the newest token. */
  readonly session: () => Session | null
  /** Requests in this account's name, and never in another's. What is answered after the end is refused. */
  readonly api: Api
  /** Ends with the account. */
  readonly signal: AbortSignal
}

export function createAccounts(apiOf: (id: string | null) => Api) {
  const store = createStore<{ session: Session | null }>(() => ({ session: null }))
  let session: Session | null = null
  let ending = new AbortController()
  let current = open(null)

  function open(id: string | null): Account {
    ending = new AbortController()
    const { signal } = ending
    const request = apiOf(id)
    const api: Api = async <Answer>(...given: Parameters<Api>) => {
      try {
        return await request<Answer>(...given)
      } finally {
        // Neither an answer nor a failure concerns anybody any more.
        signal.throwIfAborted()
      }
    }
    return { id, session: () => (signal.aborted ? null : session), api, signal }
  }

  /** Takes over a session. Whatever the former account had has ended before anybody hears of the next. */
  function take(next: Session | null) {
    const id = next?.user.id ?? null
    const isRepeated = isSameSession(session, next)
    session = next
    if (id !== current.id) {
      const former = ending
      current = open(id)
      former.abort(new Error('Account changed'))
    } else if (isRepeated) {
      // The hosted backend repeats itself, and a new session would have everything read again.
      return
    }
    store.setState({ session })
  }

  /** Calls `begin` for the present account and for each later one. */
  function eachAccount(begin: (account: Account) => void) {
    let followed = current
    begin(followed)
    return store.subscribe(() => {
      if (followed === current) return
      followed = current
      begin(followed)
    })
  }

  /**
   * Makes a part of the program once for each account, when it is first asked for; `begin` starts what it does by
   * itself. What still waits in a former account's part changes only that part, which nobody sees any more.
   */
  function perAccount<Part>(create: (account: Account) => Part, begin?: (part: Part) => void) {
    const parts = new WeakMap<Account, Part>()
    return () => {
      const known = parts.get(current)
      if (known) return known
      const part = create(current)
      parts.set(current, part)
      begin?.(part)
      return part
    }
  }

  /** Calls `act` with each later session of the account, also one that only renews its token. */
  function onNewSession(act: () => void) {
    // Whoever begins with an account is heard in the same round that tells of its first session.
    let known = session
    return store.subscribe(() => {
      if (session === known) return
      known = session
      act()
    })
  }

  return { store, take, eachAccount, perAccount, onNewSession, account: () => current }
}

/** A changed name comes with the old token. */
function isSameSession(known: Session | null, session: Session | null) {
  return (
    known?.access_token === session?.access_token &&
    JSON.stringify(known?.user) === JSON.stringify(session?.user)
  )
}

const accounts = createAccounts(apiOf)
onSession(accounts.take)

export const { account, eachAccount, perAccount, onNewSession } = accounts

/** Who is signed in, as the service knows them now. */
export function useUser() {
  return useStore(accounts.store, ({ session }) => session?.user ?? null)
}

/** Requests in the name of the account that the screen was opened in, however late it sends them. */
export function useApi() {
  const [{ api }] = useState(account)
  return api
}
