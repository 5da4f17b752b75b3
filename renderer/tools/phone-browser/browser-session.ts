import { createStore } from 'zustand/vanilla'
import { requestPath } from '#common/request-path.ts'
import type { BrowserControl } from '#renderer/data/browser-control.ts'
import type { Api } from '#renderer/data/create-api.ts'
import { timeLimits, within } from '#renderer/data/time-limits.ts'

type EmbeddedViewer = {
  /** A whole document, for a frame of its own. */
  html?: string
  generation: string
}

export type BrowserSessionState = {
  html: string
  /** Goes up with every document. */
  revision: number
  isBusy: boolean
  isFinishing: boolean
  /** The user has said that the step is done, whether or not the bot has heard of it. */
  hasFinished: boolean
  isControlling: boolean
  error: string
}

type Options = {
  bot: string
  api: Api
  control: Pick<BrowserControl, 'store' | 'isTaken' | 'take' | 'release'>
  /** Tells the bot that the user is done. */
  onFinish: () => Promise<unknown>
}

/** A POST that is given up after a while. */
function observeRequest<Answer>(api: Api, path: string, timeLimit: number) {
  const ending = new AbortController()
  return within(timeLimit, api<Answer>(path, 'POST', undefined, { signal: ending.signal }), () => {
    ending.abort()
    throw new Error('Browser connection timed out.')
  })
}

/** One bot's browser on the phone: the document that shows it, and who has control. */
export function createBrowserSession({ bot, api, control, onFinish }: Options) {
  const store = createStore<BrowserSessionState>(() => ({
    html: '',
    revision: 0,
    isBusy: true,
    isFinishing: false,
    hasFinished: false,
    isControlling: false,
    error: '',
  }))
  const { setState: set } = store
  let isMounted = false
  let isPending = false
  let generation = ''
  /** Every release raises it: control that was asked for before is given back as soon as it comes. */
  let epoch = 0

  function fail(error: unknown) {
    if (!isMounted) return
    set({ error: (error instanceof Error && error.message) || 'Could not connect to the browser.' })
  }

  async function release() {
    epoch += 1
    // From here on nothing is typed any more, also while the service can't be told.
    set({ isControlling: false })
    await control.release(bot)
  }

  /** One operation at a time; another one meanwhile comes to nothing. */
  async function operate(work: () => Promise<boolean>, begin: Partial<BrowserSessionState> = {}) {
    if (isPending || !isMounted) return false
    isPending = true
    set({ isBusy: true, error: '', ...begin })
    try {
      return await work()
    } catch (error) {
      fail(error)
      return false
    } finally {
      isPending = false
      set({ isBusy: false, isFinishing: false })
    }
  }

  function show({ html, generation: newest }: EmbeddedViewer) {
    if (!html) throw new Error('The browser service needs an update. Please try again later.')
    generation = newest
    set(({ revision }) => ({ html, revision: revision + 1 }))
  }

  const connect = () =>
    operate(async () => {
      const path = `${requestPath('bots', bot, 'computer', 'connect')}?observe=true&viewer=embed`
      const viewer = await observeRequest<EmbeddedViewer>(api, path, timeLimits.browserStart)
      if (isMounted) show(viewer)
      return true
    })

  const take = () =>
    operate(async () => {
      const begun = epoch
      const isOutdated = () => !isMounted || epoch !== begun
      try {
        const newest = await control.take(bot)
        if (!isOutdated() && newest && newest !== generation) {
          const query = `bot_id=${encodeURIComponent(bot)}&observe=true&activate=true&embed=true`
          const limit = { timeoutMs: timeLimits.browser }
          const viewer = await api<EmbeddedViewer>(`/computer/viewer?${query}`, 'POST', undefined, limit)
          if (!isOutdated()) show(viewer)
        }
        if (isOutdated()) {
          await release()
          return false
        }
        set({ isControlling: true })
        return true
      } catch (error) {
        await release().catch(() => {})
        throw error
      }
    })

  const done = () =>
    operate(
      async () => {
        await release()
        await onFinish()
        return true
      },
      { isFinishing: true, hasFinished: true },
    )

  function mount() {
    isMounted = true
    // Whatever else on this page gives it back.
    const stopFollowing = control.store.subscribe(() => {
      if (!control.isTaken(bot)) set({ isControlling: false })
    })
    void connect()
    return () => {
      isMounted = false
      stopFollowing()
      release().catch(() => {})
    }
  }

  return { store, mount, connect, take, done, release, fail, forgive: () => set({ error: '' }) }
}

export type BrowserSession = ReturnType<typeof createBrowserSession>
