import { createStore } from 'zustand/vanilla'
import { statusOf } from '#common/answer-error.ts'
import { requestPath } from '#common/request-path.ts'
import { type Account, perAccount } from './account.ts'
import { type ControlledBrowsers, controlledBrowsers } from './controlled-browsers.ts'
import { createRetryTimer } from './retry-timer.ts'
import { sendLastRequest } from './send-last-request.ts'
import { timeLimits } from './time-limits.ts'

type Taken = {
  /** Which start of the browser it is, once the service has named it. */
  generation: string
  /** The user is done with it, but the service couldn't be told yet. */
  isOwed: boolean
}

/** By bot id */
type TakenBrowsers = Readonly<Record<string, Taken>>

const limit = { timeoutMs: timeLimits.browser }
const releasePath = (bot: string) => `/computer/disconnect?bot_id=${encodeURIComponent(bot)}`

/**
 * Who controls the bots' browsers. Users type passwords there, and a bot can't go on while its browser is taken, so
 * control is never left behind: it counts as taken from the moment it is asked for, and giving it back is tried until
 * it succeeds, by the next page if this one ends.
 */
export function createBrowserControl(
  { api, signal }: Pick<Account, 'api' | 'signal'>,
  device: ControlledBrowsers,
  /** Sends what the end of the page doesn't cut off. */
  sendLast: (path: string) => void = () => {},
) {
  const store = createStore<TakenBrowsers>(() => ({}))
  const turns = new Map<string, Promise<unknown>>()
  const retries = new Map<string, ReturnType<typeof createRetryTimer>>()
  const isTaken = (bot: string) => bot in store.getState()
  const mark = (bot: string, taken: Partial<Taken>) =>
    store.setState((all) => ({ [bot]: { generation: '', isOwed: false, ...all[bot], ...taken } }))

  // A page that comes back from the browser's memory finds out by the second request.
  const leave = () => {
    for (const bot of Object.keys(store.getState())) {
      sendLast(releasePath(bot))
      void release(bot).catch(() => {})
    }
  }
  // Until then, the bot can't go on.
  const settleDebts = () => {
    for (const [bot, { isOwed }] of Object.entries(store.getState())) {
      if (isOwed) void release(bot).catch(() => {})
    }
  }
  addEventListener('pagehide', leave)
  addEventListener('online', settleDebts)
  signal.addEventListener('abort', () => {
    removeEventListener('pagehide', leave)
    removeEventListener('online', settleDebts)
    for (const retry of retries.values()) retry.end()
    device.end()
  })

  /** One request after another for each bot: a late answer would undo what was asked after it. */
  function inTurn<Result>(bot: string, work: () => Promise<Result>) {
    const turn = (turns.get(bot) ?? Promise.resolve()).then(work)
    turns.set(
      bot,
      turn.catch(() => {}),
    )
    return turn
  }

  function retryOf(bot: string) {
    const retry = retries.get(bot) ?? createRetryTimer(() => void release(bot).catch(() => {}))
    retries.set(bot, retry)
    return retry
  }

  function forget(bot: string) {
    retryOf(bot).end()
    device.forget(bot)
    const { [bot]: _, ...others } = store.getState()
    if (isTaken(bot)) store.setState(others, true)
  }

  async function sendRelease(bot: string) {
    retryOf(bot).cancel()
    try {
      await api(releasePath(bot), 'POST', undefined, limit)
      forget(bot)
    } catch (error) {
      // The bot has been deleted, and its browser with it.
      if (statusOf(error) === 404) return forget(bot)
      if (isTaken(bot) && !signal.aborted) {
        mark(bot, { isOwed: true })
        retryOf(bot).schedule()
      }
      throw error
    }
  }

  /** Gives the browser back if the user has it. What fails is tried again by itself. */
  function release(bot: string) {
    return inTurn(bot, async () => {
      if (isTaken(bot)) await sendRelease(bot)
    })
  }

  return {
    store,
    isTaken,
    /** Whether it is being given back already, for as long as that takes. */
    isOwed: (bot: string) => store.getState()[bot]?.isOwed === true,
    release,

    /** Resolves with the generation that the browser has from now on; empty when the service names none. */
    take(bot: string) {
      return inTurn(bot, async () => {
        retryOf(bot).end()
        device.keep(bot)
        mark(bot, { generation: '', isOwed: false })
        try {
          const path = requestPath('bots', bot, 'computer', 'connect')
          const { generation = '' } = await api<{ generation?: string }>(path, 'POST', undefined, limit)
          mark(bot, { generation })
          return generation
        } catch (error) {
          // The service may have given it all the same.
          void release(bot).catch(() => {})
          throw error
        }
      })
    },

    /** Tells the service also when the user has no control here: they may have it on another device. */
    releaseAnywhere: (bot: string) => inTurn(bot, () => sendRelease(bot)),

    /** Also those that the user controls on another device. */
    async releaseAll() {
      const own = Object.keys(store.getState()).map(release)
      await Promise.all([api('/computer/disconnect', 'POST', undefined, limit), ...own])
    },

    /** The browser runs as `generation` now and nobody here wants control of it. One that began anew has none to give back. */
    settle(bot: string, generation: string) {
      const taken = store.getState()[bot]
      if (taken?.generation && taken.generation !== generation) forget(bot)
      else void release(bot).catch(() => {})
    },

    /** Gives back what pages that have ended left taken. */
    async releaseAbandoned() {
      for (const bot of await device.abandoned()) {
        mark(bot, { isOwed: true })
        void release(bot).catch(() => {})
      }
    },
  }
}

export type BrowserControl = ReturnType<typeof createBrowserControl>

export const browserControl = perAccount(
  (account) =>
    createBrowserControl(account, controlledBrowsers(account.id ?? ''), (path) =>
      sendLastRequest(account, path),
    ),
  (control) => void control.releaseAbandoned(),
)
