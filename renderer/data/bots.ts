import { useStore } from 'zustand'
import { createStore } from 'zustand/vanilla'
import type { Bot } from '#common/records/bot.ts'
import { type Account, perAccount } from './account.ts'
import { readBotList, writeBotList } from './bot-list-cache.ts'
import { prepareChat } from './chat-history/chat-cache.ts'
import { apiBase } from './client.ts'
import { compareText } from './compare-text.ts'
import { publishEvent, watchEvents } from './events/event-bus.ts'
import { createRetryTimer } from './retry-timer.ts'

type BotsState = {
  /** Pinned ones first, then the most recently active. */
  list: readonly Bot[]
  isLoaded: boolean
  /** False while newer bots may be missing: what the device remembers, or a list that is being read again. */
  isComplete: boolean
  /** The account may use the app, and what is remembered of its bots is there. */
  isReady: boolean
}

type FollowUp = 'full' | Set<string>

/** Tells whether the account may go on to its bots, before each refresh. */
type Check = (refresh: { isFull: boolean }) => Promise<boolean>

type Device = {
  /** The account's last full list of bots. */
  read: (owner: string) => Promise<Bot[] | undefined>
  write: (owner: string, bots: Bot[]) => unknown
  /** Has a conversation at hand for the first frame of its view. */
  prepareConversation: (owner: string, bot: string) => Promise<void>
}

const firstState: BotsState = { list: [], isLoaded: false, isComplete: false, isReady: false }

/** The user's bots. One refresh at a time; what is asked for meanwhile becomes one follow-up. */
export function createBots({ id: owner, api, signal }: Account, device: Device) {
  const store = createStore<BotsState>(() => firstState)
  const { getState: get, setState: set } = store
  let check: Check = async () => true
  /** What the device remembers, with the conversation that the app opens on prepared. */
  let remembered: Promise<Bot[] | undefined> | undefined
  let isRefreshing = false
  let followUp: FollowUp | null = null
  let isLeaving = false
  /** A refresh has failed since everything was last read, and probably whatever else the page was to read. */
  let hasFailed = false
  /** Bots made while a refresh runs: its answer may be older than they are. */
  let created = new Set<string>()
  /** And what was changed here meanwhile, by bot; null for one that was deleted. */
  let changes = new Map<string, Partial<Bot> | null>()
  /** Nothing else may ever ask again, and the first failure has been told. */
  const retries = createRetryTimer(() => refresh().catch(() => {}))
  signal.addEventListener('abort', () => retries.end())
  const stopWatching = watchEvents((event) => {
    if (event === null) hasFailed = false
  })
  signal.addEventListener('abort', stopWatching)

  /** Refreshes every bot, or only those with the given ids. */
  async function refresh(ids?: string[]): Promise<void> {
    if (isLeaving || !owner || signal.aborted) return
    if (isRefreshing) {
      followUp = ids && followUp !== 'full' ? new Set([...(followUp ?? []), ...ids]) : 'full'
      return
    }
    isRefreshing = true
    remembered = get().isLoaded ? undefined : recall(owner)
    created = new Set()
    changes = new Map()
    try {
      const isAllowed = await check({ isFull: !ids })
      if (!isAllowed) set({ isReady: false })
      if (!isAllowed || isLeaving) return
      // Nobody waits for the device, but what it has read by now is drawn with the workspace instead of after it.
      await Promise.race([remembered?.then(showRemembered), undefined])
      set({ isReady: true })
      // Before the first list is there, a few bots would look like all of them.
      const some = get().isLoaded ? ids : undefined
      const read = await api<Bot[]>(some ? `/bots?ids=${some.map(encodeURIComponent).join(',')}` : '/bots')
      if (isLeaving) return
      const answer = read
        .filter(({ id }) => changes.get(id) !== null)
        .map((bot) => ({ ...bot, ...changes.get(bot.id) }))
      if (some) {
        set(({ list }) => ({ list: mergeBots(list, some, answer) }))
        if (get().isComplete) device.write(owner, [...get().list])
      } else {
        const newer = get().list.filter(({ id }) => created.has(id) && !answer.some((bot) => bot.id === id))
        set({ list: [...answer, ...newer], isLoaded: true, isComplete: followUp !== 'full' })
        device.write(owner, answer)
        retries.end()
        if (hasFailed) publishEvent(null)
      }
    } catch (error) {
      hasFailed = true
      if (!signal.aborted) retries.schedule()
      throw error
    } finally {
      isRefreshing = false
      const next = followUp
      followUp = null
      // A failure is told to whoever asked first, and tried again.
      if (next) refresh(next === 'full' ? undefined : [...next]).catch(() => {})
    }
  }

  /** Reads the list from before a reload, and prepares the conversation that it opens on. */
  async function recall(owner: string) {
    const list = await device.read(owner)
    const opened = firstVisible(list ?? [])
    if (opened) await device.prepareConversation(owner, opened.id)
    return list
  }

  /** The list from before a reload stands in until the service has answered. */
  function showRemembered(list: Bot[] = []) {
    if (!get().isLoaded && list.length && !isLeaving && !signal.aborted) set({ list, isLoaded: true })
  }

  /** Takes in a bot that the service has just made. */
  function add(bot: Bot) {
    created.add(bot.id)
    set(({ list }) => ({ list: mergeBots(list, [bot.id], [bot]) }))
  }

  /** Changes a bot in the list before the service confirms it; without fields the bot leaves the list. */
  function change(id: string, fields: Partial<Bot> | null) {
    changes.set(id, fields && { ...changes.get(id), ...fields })
    set(({ list }) => {
      const changed = fields
        ? list.map((bot) => (bot.id === id ? { ...bot, ...fields } : bot))
        : list.filter((bot) => bot.id !== id)
      return { list: mergeBots(changed, [], []) }
    })
  }

  return {
    store,
    get,
    refresh,
    add,
    change,
    find: (id: string | null | undefined) => get().list.find((bot) => bot.id === id),
    /** Nobody sees the bots of an account that is being left. */
    empty: () => set({ list: [], isLoaded: false, isComplete: false }),
    /** The bot whose conversation the app opens on, once that is at hand. */
    openingBot: async () => firstVisible((await remembered) ?? []),
    checkFirst(given: Check) {
      check = given
    },
    /** While the account is being left or deleted, nothing may set it up again, nor bring its bots back. */
    setLeaving(value: boolean) {
      isLeaving = value
    },
  }
}

export type Bots = ReturnType<typeof createBots>

/** The bots of whoever is signed in now. */
export const bots = perAccount((account) =>
  createBots(account, {
    read: readBotList,
    write: writeBotList,
    prepareConversation: (owner, bot) => prepareChat(`${apiBase()}:${owner}:${bot}`),
  }),
)

/** Renders again when the selected part of the bots' state changes. */
export function useBots<Part>(select: (state: BotsState) => Part): Part {
  return useStore(bots().store, select)
}

export const selectBots = ({ list }: BotsState) => list

export function firstVisible(list: readonly Bot[]) {
  return list.find(({ hidden }) => !hidden)
}

/** The bot that messages from the library go to unless another is chosen. */
export function findMainBot(list: readonly Bot[]) {
  const visible = list.filter(({ hidden }) => !hidden)
  const named = visible.find(({ name }) => name.toLocaleLowerCase() === 'korvel')
  const oldest = (first: Bot | undefined, bot: Bot) =>
    !first || (bot.created_at ?? '') < (first.created_at ?? '') ? bot : first
  return named ?? visible.reduce(oldest, undefined as Bot | undefined)
}

/** Puts refreshed bots into the list. */
export function mergeBots(list: readonly Bot[], refreshed: readonly string[], answer: readonly Bot[]) {
  const byActivity = (a: Bot, b: Bot) =>
    Number(b.pinned) - Number(a.pinned) || compareText(b.updated_at ?? '', a.updated_at ?? '')
  return [...list.filter(({ id }) => !refreshed.includes(id)), ...answer].sort(byActivity)
}
