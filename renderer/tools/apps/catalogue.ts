import { createStore } from 'zustand/vanilla'
import type { Plugin, PluginCatalogPage } from '#common/records/connected-apps.ts'
import type { ConnectResult } from '#renderer/data/connections.ts'
import type { Api } from '#renderer/data/create-api.ts'
import { chatErrorMessage } from '#renderer/data/error-message.ts'
import { ofType, watchUpdates } from '#renderer/data/events.ts'
import { t } from '#renderer/data/texts.ts'
import { createPendingConnections } from './pending-connections.ts'

type CatalogueState = {
  query: string
  /** Empty for all apps, "connected" for the user's own, else the name of a category. */
  section: string
  /** The app whose page is open. */
  detail: Plugin | null
  data: PluginCatalogPage | null
  /** Apps that are known already and fit the search, while its answer is on its way. */
  matches: Plugin[]
  error: string
  loading: boolean
  moreLoading: boolean
  /** The slug of the app that is being added. */
  connecting: string
  /** Goes up whenever all that was read may be out of date. */
  revision: number
  connectedCount: number
  connectedPreview: Plugin[]
}

type Options = {
  api: Api
  connectApp: (slug: string) => Promise<ConnectResult>
  openExternal: (address: string) => Promise<void>
  onError: (error: unknown) => void
}

/** A pause in the typing, and long enough for several changes to be read at once. */
const pauseBeforeLoad = 200

const first: CatalogueState = {
  query: '',
  section: '',
  detail: null,
  data: null,
  matches: [],
  error: '',
  loading: true,
  moreLoading: false,
  connecting: '',
  revision: 0,
  connectedCount: 0,
  connectedPreview: [],
}

/** What the Apps dialog shows, from its opening to its end: a view of the catalogue, or the page of one app. */
export function createCatalogue({ api, connectApp, openExternal, onError }: Options) {
  const store = createStore<CatalogueState>(() => first)
  const { getState: get, setState: set } = store
  const pages = new Map<string, { page: PluginCatalogPage; revision: number }>()
  const pending = createPendingConnections({ api, onCompleted: reload })
  /** Only what was asked last may change what is on screen. */
  let requestId = 0
  let lookupId = 0
  let lastOpened = ''
  let timer: ReturnType<typeof setTimeout> | undefined

  const read = (address: string) => api<PluginCatalogPage>(address)

  function load() {
    const ticket = ++requestId
    const isLatest = () => ticket === requestId
    const { revision } = get()
    const address = addressOf(get())
    const known = pages.get(address)
    clearTimeout(timer)
    set({
      error: '',
      moreLoading: false,
      loading: !known,
      ...(known ? { data: known.page } : { matches: findKnown(get()) }),
    })
    if (known?.revision === revision) return
    timer = setTimeout(async () => {
      try {
        const page = await read(address)
        if (!isLatest()) return
        pages.set(address, { page, revision })
        const { connected_count, connected_preview } = page
        if (typeof connected_count === 'number') set({ connectedCount: connected_count })
        if (Array.isArray(connected_preview)) set({ connectedPreview: connected_preview })
        set({ data: page, error: '', loading: false })
      } catch (error) {
        if (!isLatest()) return
        if (known) onError(error)
        else set({ error: t(chatErrorMessage(error)) })
        set({ loading: false })
      }
    }, pauseBeforeLoad)
  }

  function findKnown({ query, section }: CatalogueState) {
    const words = query.trim().toLowerCase()
    if (!words || section) return []
    const known = new Map<string, Plugin>()
    for (const { page } of pages.values()) {
      for (const app of [...(page.groups ?? []).flatMap(({ items }) => items), ...(page.items ?? [])])
        known.set(app.slug, app)
    }
    return [...known.values()].filter(({ name, description }) =>
      `${name} ${description}`.toLowerCase().includes(words),
    )
  }

  /** Reads the view again; what it shows stays until the answer is there. */
  function reload() {
    set(({ revision }) => ({ revision: revision + 1 }))
    load()
  }

  /** Takes the user where they want to go. Whatever else they were to be led to must not follow. */
  function go(place: Partial<Pick<CatalogueState, 'query' | 'section' | 'detail'>>) {
    lookupId += 1
    set(place)
  }

  /** Changes the view. */
  function show(view: Partial<Pick<CatalogueState, 'query' | 'section'>>) {
    go(view)
    load()
  }

  async function more() {
    const { data, moreLoading, revision } = get()
    if (!data?.next_cursor || moreLoading) return
    const ticket = requestId
    const isLatest = () => ticket === requestId
    const address = addressOf(get())
    set({ moreLoading: true })
    try {
      const next = await read(addressOf(get(), data.next_cursor))
      if (!isLatest()) return
      const page = { ...next, items: [...(data.items ?? []), ...(next.items ?? [])] }
      pages.set(address, { page, revision })
      set({ data: page })
    } catch (error) {
      if (isLatest()) onError(error)
    } finally {
      if (isLatest()) set({ moreLoading: false })
    }
  }

  /** Adds an app. Call it within the user's click, which alone may open a tab. */
  async function add(app: Plugin) {
    const { slug, is_no_auth } = app
    if (is_no_auth) return go({ detail: app })
    if (get().connecting || pending.isPending(slug)) return
    set({ connecting: slug })
    try {
      const { connected, connection_id, url } = await connectApp(slug)
      if (connected) return reload()
      if (!url) throw new Error(t('Something went wrong. Please try again.'))
      if (connection_id) pending.track(connection_id, slug)
      await openExternal(url)
    } catch (error) {
      pending.drop(slug)
      onError(error)
    } finally {
      set({ connecting: '' })
    }
  }

  /** Opens the page of the app that the user comes back from, or that a job names, unless they go on meanwhile. */
  async function openReturned(slug: string) {
    const ticket = ++lookupId
    const isLatest = () => ticket === lookupId
    try {
      const { items = [] } = await read(`/plugins?${new URLSearchParams({ search: slug })}`)
      const app = items.find((item) => item.slug === slug)
      if (!app || !isLatest()) return
      set({ detail: app })
      reload()
    } catch (error) {
      if (isLatest()) onError(error)
    }
  }

  /** Begins reading. The function that it returns ends all that goes on here. */
  function start() {
    load()
    const unwatch = watchUpdates(reload, ofType('connectors'))
    return () => {
      unwatch()
      pending.end()
      clearTimeout(timer)
      requestId += 1
      lookupId += 1
    }
  }

  return {
    store,
    pending: pending.store,
    start,
    reload,
    search: (query: string) => show({ query }),
    openSection: (section: string) => show({ section, query: '' }),
    more,
    add,
    openApp(detail: Plugin) {
      lastOpened = detail.slug
      go({ detail })
    },
    /** The slug of the app whose page was open last. */
    get lastOpened() {
      return lastOpened
    },
    closeApp: () => go({ detail: null }),
    openReturned,
    trackConnection: pending.track,
  }
}

export type Catalogue = ReturnType<typeof createCatalogue>

function addressOf({ query, section }: CatalogueState, cursor = '') {
  const isConnectedView = section === 'connected'
  const parameters = new URLSearchParams({
    search: query,
    connected: String(isConnectedView),
    category: isConnectedView ? '' : section,
    cursor,
  })
  return `/plugins?${parameters}`
}
