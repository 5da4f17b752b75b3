import { createStore } from 'zustand/vanilla'
import type { Account } from '#renderer/data/account.ts'
import { chatErrorMessage } from '#renderer/data/error-message.ts'

export const ACCOUNT_DELETION_WARNING =
  'Permanently deletes your Tandelo account and all your data. This can’t be undone.'

/** A service that goes on without us tells of the deletion all the same. */
const longestWait = 45_000

type Deletion = {
  /** It was attempted: what can be done now is finishing it. */
  hasStarted: boolean
  isRunning: boolean
  error: string
}

type Options = {
  account: Pick<Account, 'api' | 'signal'>
  /** Asks the service whether the account is being deleted, and leaves the workspace if so. */
  isPaused: () => Promise<boolean>
  /** Nothing may set the account up again meanwhile. */
  onBusyChange: (isBusy: boolean) => void
  /** Forgets the account on this device. */
  onDeleted: () => Promise<void>
}

/** Deletes the account, once. Whatever becomes of the request, nobody is led back into an account that is going. */
export function createAccountDeletion({
  account: { api, signal },
  isPaused,
  onBusyChange,
  onDeleted,
}: Options) {
  const store = createStore<Deletion>(() => ({ hasStarted: false, isRunning: false, error: '' }))
  const { getState: get, setState: set } = store
  /** Nobody has answered since the last attempt: the account may be going. */
  let isUncertain = false

  /** Whether the account is going, or has gone: then its session ends with the question. */
  async function look() {
    try {
      const isGoing = await isPaused()
      isUncertain = false
      return isGoing
    } catch {
      isUncertain = true
      return signal.aborted
    }
  }

  async function work(attempt: () => Promise<void>) {
    if (get().isRunning) return
    set({ isRunning: true, error: '' })
    onBusyChange(true)
    await attempt()
    set({ isRunning: false })
    onBusyChange(false)
  }

  function start() {
    return work(async () => {
      set({ hasStarted: true })
      try {
        await api('/account', 'DELETE', undefined, { timeoutMs: longestWait })
        await onDeleted()
      } catch (error) {
        if (signal.aborted || (await look())) return
        const message = error instanceof Error && error.message ? chatErrorMessage(error) : ''
        set({ error: message || 'Deletion could not finish. Please retry.' })
      }
    })
  }

  /** Resolves once it is known, as far as it can be, that there is an account to go back to. */
  async function leave() {
    if (isUncertain) await work(async () => void (await look()))
    set({ error: '' })
  }

  return { store, start, leave }
}

export type AccountDeletion = ReturnType<typeof createAccountDeletion>
