import type { Bot } from '#common/records/bot.ts'
import type { AppContext } from '#renderer/app/context.ts'
import { createRetryTimer } from '#renderer/data/retry-timer.ts'

type FollowUp = 'full' | Set<string>

type BotListOptions = {
  /** Resolves to false when the refresh must go no further. */
  firstRunChecks: (options: { isFull: boolean; isDeleting: () => boolean }) => Promise<boolean>
}

/** Keeps the bot list fresh: one refresh at a time; what is asked for meanwhile becomes one follow-up. */
export function createBotList({ services, get, set, owner, fail }: AppContext, options: BotListOptions) {
  const { api } = services
  let flight: symbol | null = null
  let followUp: FollowUp | null = null
  let isDeleting = false
  /** Bots made while a refresh runs: its answer may be older than they are. */
  let created: Bot[] = []
  /** Nothing else may ever ask again, and the first failure has been told. */
  const retries = createRetryTimer(() => refresh().catch(() => {}))

  /** Refreshes every bot, or only those with the given ids. */
  async function refresh(ids?: string[]): Promise<void> {
    const account = owner()
    if (isDeleting || !account) return
    if (flight) {
      followUp = ids && followUp !== 'full' ? new Set([...(followUp ?? []), ...ids]) : 'full'
      return
    }
    const ticket = Symbol('refresh')
    const remembered = get().botsLoaded ? undefined : recall(account)
    flight = ticket
    created = []
    try {
      const goesOn = await options.firstRunChecks({ isFull: !ids, isDeleting: () => isDeleting })
      if (!goesOn || owner() !== account) return
      const shown = remembered?.then((bots) => owner() === account && showRemembered(bots))
      // Nobody waits for the device, but what it has read by now is drawn with the workspace instead of after it.
      await Promise.race([shown, undefined])
      if (owner() !== account) return
      set({ workspaceReady: true })
      const answer = await api<Bot[]>(ids ? `/bots?ids=${ids.map(encodeURIComponent).join(',')}` : '/bots')
      if (owner() !== account) return
      if (ids) {
        set(({ storedBots }) => ({ storedBots: mergeBots(storedBots, ids, answer), botsLoaded: true }))
      } else {
        takeFullList(answer)
        services.writeBotList(account, answer)
        retries.end()
      }
    } catch (error) {
      if (owner() === account) retries.schedule()
      throw error
    } finally {
      // After a change of account a newer flight has taken this one's place.
      if (flight === ticket) {
        flight = null
        const next = followUp
        followUp = null
        if (next) refresh(next === 'full' ? undefined : [...next]).catch(fail)
      }
    }
  }

  /** Reads the list from before a reload, and prepares the conversation that it opens on. */
  async function recall(account: string) {
    const bots = await services.readBotList(account)
    const opened = get().selected ?? firstVisible(bots ?? [])
    if (opened) await services.prepareConversation(account, opened)
    return bots
  }

  /** The list from before a reload stands in until the service has answered. */
  function showRemembered(bots: Bot[] = []) {
    if (get().botsLoaded || !bots.length) return
    set({ storedBots: bots, botsLoaded: true, selected: get().selected ?? firstVisible(bots) })
  }

  function takeFullList(answer: Bot[]) {
    const storedBots = [...answer, ...created.filter(({ id }) => !answer.some((bot) => bot.id === id))]
    const { selected } = get()
    const keepsSelection = followUp === 'full' || storedBots.some(({ id }) => id === selected)
    set({
      storedBots,
      botsLoaded: true,
      selected: keepsSelection ? selected : firstVisible(storedBots),
    })
  }

  /** Takes in a bot that the service has just made. */
  function addBot(bot: Bot) {
    created = [...created, bot]
    set(({ storedBots }) => ({ storedBots: [...storedBots.filter(({ id }) => id !== bot.id), bot] }))
  }

  /** Changes a bot in the list before the service confirms it; without fields the bot leaves the list. */
  function changeBot(id: string, fields: Partial<Bot> | null) {
    created = created.filter((bot) => bot.id !== id)
    set(({ storedBots }) => ({
      storedBots: fields
        ? storedBots.map((bot) => (bot.id === id ? { ...bot, ...fields } : bot))
        : storedBots.filter((bot) => bot.id !== id),
    }))
  }

  /** While the account is being deleted, nothing may set it up again. */
  function setDeleting(value: boolean) {
    isDeleting = value
  }

  function reset() {
    flight = null
    followUp = null
    created = []
    retries.end()
  }

  return { refresh, addBot, changeBot, setDeleting, reset }
}

function firstVisible(bots: readonly Bot[]) {
  return bots.find(({ hidden }) => !hidden)?.id ?? null
}

/** Puts refreshed bots into the list: pinned ones first, then the most recently active. */
export function mergeBots(bots: readonly Bot[], refreshed: readonly string[], answer: readonly Bot[]) {
  const byActivity = (a: Bot, b: Bot) =>
    Number(b.pinned) - Number(a.pinned) || compareText(b.updated_at ?? '', a.updated_at ?? '')
  return [...bots.filter(({ id }) => !refreshed.includes(id)), ...answer].sort(byActivity)
}

function compareText(a: string, b: string) {
  return a < b ? -1 : a > b ? 1 : 0
}
