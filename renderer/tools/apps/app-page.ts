import { createStore } from 'zustand/vanilla'
import type { ConnectedAccount, Plugin, PluginTool } from '#common/records/connected-apps.ts'
import { requestPath } from '#common/request-path.ts'
import type { ConnectResult } from '#renderer/data/connections.ts'
import type { Api } from '#renderer/data/create-api.ts'
import { chatErrorMessage } from '#renderer/data/error-message.ts'
import { restoreListItem } from '#renderer/data/library-cache.ts'
import type { Preferences } from '#renderer/data/preferences.ts'
import { t } from '#renderer/data/texts.ts'
import { timeLimits } from '#renderer/data/time-limits.ts'
import { takeBackToast } from '#renderer/kit/take-back-toast.ts'
import { isOfApp } from './pending-connections.ts'

type AppPageState = {
  /** The app's accounts that work. */
  accounts: ConnectedAccount[]
  accountsLoading: boolean
  settingsLoading: boolean
  toolsLoading: boolean
  /** The account that is offered for removal. */
  managingAccount: string | null
  /** An account's id, or "uninstall" while all of them go. */
  removingAccount: string | null
  tools: PluginTool[]
  /** The tools that bots may not use. */
  disabled: string[]
  /** The tools whose switch is being saved. */
  saving: string[]
  search: string
  /** What `tools` were searched for. */
  toolsSearch: string
  /** Of a removal. */
  error: string
  /** What could not be read, in the words of its failure. */
  unread: { accounts?: string; tools?: string }
  /** Goes up when the tools are to be asked for once more. */
  toolsAttempt: number
  connecting: boolean
  /** The user has just removed the app. */
  isRemoved: boolean
}

type Options = {
  plugin: Plugin
  api: Api
  connectApp: (slug: string) => Promise<ConnectResult>
  openExternal: (address: string) => Promise<void>
  onError: (error: unknown) => void
  /** Tells what could be restored after a failed removal. */
  showError: (text: string) => void
  onConnect: (connectionId: string, slug: string) => void
  onAccountsChanged: () => void
}

const pauseBeforeSearch = 250
const limited = { timeoutMs: timeLimits.read }

/** One app of the user's: its accounts, and what bots may do with it. */
export function createAppPage({
  plugin,
  api,
  connectApp,
  openExternal,
  onError,
  showError,
  onConnect,
  onAccountsChanged,
}: Options) {
  const { slug } = plugin
  const isSkillDriven = plugin.execution_mode === 'skill' || Boolean(plugin.skills?.length)
  const store = createStore<AppPageState>(() => ({
    accounts: [],
    accountsLoading: true,
    settingsLoading: true,
    toolsLoading: !isSkillDriven,
    managingAccount: null,
    removingAccount: null,
    tools: [],
    disabled: [],
    saving: [],
    search: '',
    toolsSearch: '',
    error: '',
    unread: {},
    toolsAttempt: 0,
    connecting: false,
    isRemoved: false,
  }))
  const { getState: get, setState: set } = store
  const words = (error: unknown) => t(chatErrorMessage(error))
  const setUnread = (change: AppPageState['unread']) =>
    set(({ unread }) => ({ unread: { ...unread, ...change } }))
  let accountsRequest = 0
  let toolsRequest = 0
  /** On its way out: an answer from before must not bring it back. */
  let leaving: string | undefined

  async function fetchAccounts() {
    const { items } = await api<{ items: ConnectedAccount[] }>('/accounts', 'GET', undefined, limited)
    return items.filter((account) => account.status === 'ACTIVE' && isOfApp(account, slug))
  }

  async function readAccounts() {
    const ticket = ++accountsRequest
    try {
      const accounts = await fetchAccounts()
      if (ticket !== accountsRequest) return
      set({ accounts: accounts.filter(({ id }) => id !== leaving) })
      setUnread({ accounts: undefined })
    } catch (error) {
      if (ticket === accountsRequest) setUnread({ accounts: words(error) })
    }
    if (ticket === accountsRequest) set({ accountsLoading: false })
  }

  async function fetchDisabled() {
    const { disabled_tools } = await api<Preferences>('/settings', 'GET', undefined, limited)
    return disabled_tools ?? []
  }

  async function readSettings() {
    await change(async () => set({ disabled: await fetchDisabled() }))
    set({ settingsLoading: false })
  }

  function read() {
    void readAccounts()
    void readSettings()
    if (get().unread.tools) set(({ toolsAttempt }) => ({ toolsAttempt: toolsAttempt + 1 }))
  }

  /** Reads and changes of the blocked tools, one after another: each change builds on the one before. */
  let changes = Promise.resolve()
  function change(work: () => Promise<void>) {
    changes = changes.then(work).catch(onError)
    return changes
  }

  /** Other devices block tools, too, so each change starts from what the service has now. */
  async function saveDisabled(edit: (disabled: string[]) => string[]) {
    const disabled = edit(await fetchDisabled())
    const hasEdit = (stored?: string[]) => stored && edit(stored).length === stored.length
    try {
      const limit = { timeoutMs: timeLimits.setting }
      const answer = await api<Preferences>('/settings', 'PATCH', { disabled_tools: disabled }, limit)
      if (!hasEdit(answer.disabled_tools)) throw new Error(t('Something went wrong. Please try again.'))
      set({ disabled })
    } catch (error) {
      // It may have arrived all the same.
      const stored = await fetchDisabled().catch(() => undefined)
      if (stored) set({ disabled: stored })
      if (!hasEdit(stored)) throw error
    }
  }

  async function toggle(tool: string, isAllowed: boolean) {
    set(({ saving }) => ({ saving: [...saving, tool] }))
    await change(() =>
      saveDisabled((disabled) => {
        const others = disabled.filter((name) => name !== tool)
        return isAllowed ? others : [...others, tool]
      }),
    )
    set(({ saving }) => ({ saving: saving.filter((name) => name !== tool) }))
  }

  const blocksService = createServiceBlocks(slug)
  const enableService = () =>
    change(() => saveDisabled((disabled) => disabled.filter((name) => !blocksService(name))))

  /** Reads the tools that fit the search, after a pause in the typing. The returned function calls it off. */
  function readTools(isWanted: boolean) {
    const ticket = ++toolsRequest
    const isLatest = () => ticket === toolsRequest
    if (isSkillDriven || !isWanted) {
      set({ tools: [], toolsLoading: false })
      return () => {}
    }
    const timer = setTimeout(async () => {
      const { search } = get()
      const path = `${requestPath('plugins', slug, 'tools')}?search=${encodeURIComponent(search)}`
      try {
        const tools = await api<PluginTool[]>(path, 'GET', undefined, limited)
        if (!isLatest()) return
        set({ tools, toolsSearch: search })
        setUnread({ tools: undefined })
      } catch (error) {
        if (isLatest()) setUnread({ tools: words(error) })
      }
      if (isLatest()) set({ toolsLoading: false })
    }, pauseBeforeSearch)
    return () => {
      clearTimeout(timer)
      toolsRequest += 1
    }
  }

  /** Adds an account. Call it within the user's click, which alone may open a tab. */
  async function connect() {
    if (get().connecting) return
    set({ connecting: true })
    try {
      const { connected, connection_id, url } = await connectApp(slug)
      if (connected) return onAccountsChanged()
      if (!url) throw new Error(t('Something went wrong. Please try again.'))
      if (connection_id) onConnect(connection_id, slug)
      await openExternal(url)
    } catch (error) {
      onError(error)
    } finally {
      set({ connecting: false })
    }
  }

  /** Takes one account away; on screen at once. Says whether it is gone. */
  async function deleteAccount(id: string) {
    const before = get().accounts
    const failure = t('Could not remove account. It has been restored.')
    // Of the try before.
    takeBackToast(failure)
    leaving = id
    set({ accounts: before.filter((account) => account.id !== id) })
    try {
      await api(requestPath('accounts', id), 'DELETE', undefined, { timeoutMs: timeLimits.message })
      return true
    } catch (error) {
      // The answer may have been lost on its way back.
      const left = await fetchAccounts().catch(() => undefined)
      if (left && !left.some((account) => account.id === id)) return true
      set(({ accounts }) => ({
        accounts: restoreListItem(accounts, before, id) as ConnectedAccount[],
        error: words(error),
      }))
      // Whoever can't be asked hasn't kept it for certain.
      if (left) showError(failure)
      return false
    } finally {
      leaving = undefined
    }
  }

  async function removeAccount(id: string) {
    if (get().removingAccount) return
    set({ removingAccount: id, error: '' })
    const isGone = await deleteAccount(id)
    set({ removingAccount: null, ...(isGone && { managingAccount: null }) })
    if (isGone) onAccountsChanged()
  }

  async function uninstall() {
    const { removingAccount, connecting, accounts } = get()
    if (removingAccount || connecting) return
    set({ removingAccount: 'uninstall', error: '', isRemoved: false })
    let isGone = true
    for (const { id } of accounts) {
      isGone = await deleteAccount(id)
      if (!isGone) break
    }
    set({ removingAccount: null, ...(isGone && { managingAccount: null, isRemoved: true }) })
    onAccountsChanged()
  }

  return {
    store,
    isSkillDriven,
    blocksService,
    read,
    readAccounts,
    readSettings,
    readTools,
    search: (search: string) => set({ search }),
    manage: (id: string | null) => set({ managingAccount: id }),
    dismissNotice: () => set({ isRemoved: false }),
    connect,
    removeAccount,
    uninstall,
    toggle,
    enableService,
  }
}

export type AppPage = ReturnType<typeof createAppPage>

/** Tells which blocked tools keep bots from an app that they use through skills. */
function createServiceBlocks(slug: string) {
  const name = slug.toLowerCase()
  const services = name.startsWith('microsoft-') ? [name, 'outlook'] : [name]
  return (tool: string) => {
    const plain = tool.replace(/^mcp__composio__/, '').toLowerCase()
    return services.some((service) => plain.startsWith(`${service}_`))
  }
}
