import { createStore } from 'zustand/vanilla'
import { isFinalRefusal } from '#common/answer-error.ts'
import { messageOf } from '#common/message-of.ts'
import type { Bot } from '#common/records/bot.ts'
import type { TriggerRoute } from '#common/records/connected-apps.ts'
import { requestPath } from '#common/request-path.ts'
import type { Api } from '#renderer/data/create-api.ts'
import { t } from '#renderer/data/texts.ts'
import { timeLimits } from '#renderer/data/time-limits.ts'

/** One kind of change in one account. */
export type TriggerKey = Pick<TriggerRoute, 'service' | 'connected_account_id'>

/** Whether a bot is to hear of it. A new account may have no bot yet: its id is empty then. */
export type RecipientChange = { bot: string; enabled: boolean }

type Failure = RecipientChange & {
  error: string
  /** It may have been saved all the same. */
  isUnanswered: boolean
}

type RowState = {
  isSaving: boolean
  /** Whether any bot heard of it when the save began. */
  wasOn: boolean
  /** Shown as they will be, until a list arrives that was asked for after they were saved. */
  changes: RecipientChange[]
  failure?: Failure
}

type State = {
  bots: Bot[]
  routes: TriggerRoute[]
  /** Until the first answer, of whatever kind. */
  isLoading: boolean
  error: string
  rows: Partial<Record<string, RowState>>
}

const resting: RowState = { isSaving: false, wasOn: false, changes: [] }

const nameOf = ({ service, connected_account_id }: TriggerKey) => `${connected_account_id} ${service}`

const isOn = (route: TriggerRoute | undefined) => Boolean(route?.enabled && route.recipients.length > 0)

export const hears = (route: TriggerRoute | undefined, bot: string) =>
  Boolean(route?.enabled && route.recipients.some(({ bot_id }) => bot_id === bot))

export type ShownTrigger = ReturnType<typeof selectTrigger>

/** What one row shows. */
export function selectTrigger({ routes, rows, error }: State, key: TriggerKey) {
  const { isSaving, wasOn, changes, failure } = rows[nameOf(key)] ?? resting
  const listed = routes.find((route) => nameOf(route) === nameOf(key))
  const route = changes.reduce((route, change) => withChange(key, route, change), listed)
  const isBeingLookedUp = isSaving && failure?.isUnanswered
  // Without a connection, the list fails for the same reason and says so.
  const isTold = isBeingLookedUp || failure?.error === error
  return { route, isOn: isSaving ? wasOn : isOn(route), isSaving, failure: isTold ? undefined : failure }
}

function withChange(key: TriggerKey, route: TriggerRoute | undefined, { bot, enabled }: RecipientChange) {
  const known = route ?? { ...key, enabled: false, recipients: [], status: 'active' }
  const others = known.enabled ? known.recipients.filter(({ bot_id }) => bot_id !== bot) : []
  const recipients = enabled ? [...others, { bot_id: bot }] : others
  return { ...known, enabled: recipients.length > 0, recipients }
}

/** Which bots hear of what happens in the user's accounts. Each row saves by itself, one change at a time. */
export function createTriggerRouting(api: Api) {
  const store = createStore<State>(() => ({ bots: [], routes: [], isLoading: true, error: '', rows: {} }))
  const { getState: get, setState: set } = store
  let newest = Promise.resolve(false)

  const rowOf = (name: string) => get().rows[name] ?? resting
  const setRow = (name: string, change: Partial<RowState>) =>
    set(({ rows }) => ({ rows: { ...rows, [name]: { ...rowOf(name), ...change } } }))

  /** Reads everything again, and tells whether that went well. One that is overtaken waits for the newer one. */
  function refresh(): Promise<boolean> {
    const reading = read(() => reading === newest)
    newest = reading
    return reading
  }

  async function read(isNewest: () => boolean): Promise<boolean> {
    try {
      const [bots, routes] = await Promise.all([api<Bot[]>('/bots'), api<TriggerRoute[]>('/triggers')])
      if (!isNewest()) return newest
      if (!Array.isArray(bots) || !Array.isArray(routes)) {
        throw new Error(t('Something went wrong. Please try again.'))
      }
      set({ bots, routes, isLoading: false, error: '' })
      // What is being saved asks for a list of its own afterwards.
      for (const name of Object.keys(get().rows)) if (!rowOf(name).isSaving) settle(name)
      return true
    } catch (error) {
      if (!isNewest()) return newest
      set({ isLoading: false, error: messageOf(error) })
      return false
    }
  }

  /** The list is newer than the row's last save. */
  function settle(name: string) {
    const { failure } = rowOf(name)
    const route = get().routes.find((route) => nameOf(route) === name)
    const isSaved = failure?.isUnanswered && hears(route, failure.bot) === failure.enabled
    setRow(name, { changes: [], failure: isSaved ? undefined : failure })
  }

  /** Makes the changes one after another, up to the first that fails. Tells whether all of them are saved. */
  async function save(key: TriggerKey, changes: RecipientChange[]) {
    const name = nameOf(key)
    if (rowOf(name).isSaving) return false
    setRow(name, { isSaving: true, wasOn: selectTrigger(get(), key).isOn, failure: undefined })
    for (const change of changes) {
      await saveOne(key, change)
      if (rowOf(name).failure) break
    }
    setRow(name, { isSaving: false })
    return !rowOf(name).failure
  }

  async function saveOne(key: TriggerKey, change: RecipientChange) {
    const name = nameOf(key)
    const { changes } = rowOf(name)
    setRow(name, { changes: [...changes, change] })
    const failure = await send(key, change)
    if (failure) setRow(name, failure.isUnanswered ? { failure } : { failure, changes })
    if (await refresh()) settle(name)
    else if (failure) setRow(name, { changes })
  }

  async function send(key: TriggerKey, { bot, enabled }: RecipientChange): Promise<Failure | undefined> {
    if (!bot) {
      const error = t('Complete account setup before enabling this trigger.')
      return { bot, enabled, error, isUnanswered: false }
    }
    const { service, connected_account_id } = key
    const body = { service, connected_account_id, enabled }
    try {
      await api(requestPath('bots', bot, 'inbound'), 'PATCH', body, { timeoutMs: timeLimits.setting })
    } catch (error) {
      return { bot, enabled, error: messageOf(error), isUnanswered: !isFinalRefusal(error) }
    }
  }

  return { store, refresh, save, failureOf: (key: TriggerKey) => rowOf(nameOf(key)).failure }
}
