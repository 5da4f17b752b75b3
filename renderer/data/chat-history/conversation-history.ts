import { createStore } from 'zustand/vanilla'
import { statusOf } from '#common/answer-error.ts'
import type { ChatMessage, ChatPage } from '#common/records/chat-message.ts'
import { requestPath } from '#common/request-path.ts'
import { t } from '../texts.ts'
import { type ChatCache, pageSize } from './chat-cache.ts'

type Options = {
  /** None while no conversation is open. */
  bot: string | undefined
  /** Where the cache keeps this conversation. */
  key: string
  /** Shows the messages around this one instead of the newest; nothing of that is cached. */
  target: string | undefined
  /** What its user had on the page when they left it for another place, with all older messages. */
  left?: ChatPage
  api: <Answer>(path: string) => Promise<Answer>
  cache: ChatCache
  /** Called just before older messages appear above the shown ones. */
  beforeOlder: () => void
}

const emptyPage: ChatPage = { messages: [], has_more: false }

/** The shown messages of one opened conversation. Opening another one makes another history; this one then ends. */
export function createConversationHistory(options: Options) {
  const { bot, key, target, left = emptyPage, api, cache, beforeOlder } = options
  const cached = target === undefined ? cache.peek(key) : undefined
  const remembered = cached && joinPages(left, cached)
  const store = createStore(() => ({
    page: remembered ?? emptyPage,
    /** Whether `page` is what there is to show, rather than nothing yet. */
    isReady: remembered !== undefined,
    /** Why the service has never answered, so that an empty page may hide a long conversation. */
    readError: undefined as unknown,
    /** It is asked once more. */
    isRetrying: false,
    /** The newest messages are due instead: the service has lost the target, or its reader has come down to them. */
    isTargetOver: false,
    loadingOlder: false,
    historyError: '',
  }))
  const messagesPath = bot === undefined ? '' : requestPath('bots', bot, 'messages')
  const newestPath = `${messagesPath}?page=true&limit=${pageSize}`
  const pathAround = (message: string) => `${messagesPath}?around=${encodeURIComponent(message)}`
  let isOpen = true
  let hasServiceRead = false
  let isLoadingNewer = false
  /** Messages that were changed here while the newest are being read: the answer may be older. */
  const changed = new Map<string, ChatMessage>()

  function open() {
    isOpen = true
    if (target === undefined && !store.getState().isReady) void showCached()
    return () => {
      isOpen = false
    }
  }

  async function showCached() {
    const page = await cache.read(key)
    if (page && isOpen && !hasServiceRead) store.setState({ page, isReady: true })
  }

  /** Reads the newest messages. Resolves with all that are shown then, or nothing once the history has ended. */
  async function refresh(): Promise<ChatMessage[] | undefined> {
    if (bot === undefined) return undefined
    if (store.getState().readError) store.setState({ readError: undefined, isRetrying: true })
    changed.clear()
    try {
      const answer = await api<ChatPage | ChatMessage[]>(
        target === undefined ? newestPath : pathAround(target),
      )
      if (!isOpen) return undefined
      const withChanges = (messages: ChatMessage[]) =>
        fillGaps(messages).map((message) => changed.get(message.id) ?? message)
      const read = Array.isArray(answer)
        ? { messages: withChanges(answer), has_more: target !== undefined || answer.length >= pageSize }
        : { ...answer, messages: withChanges(answer.messages) }
      const page = joinPages(store.getState().page, read, target !== undefined)
      hasServiceRead = true
      store.setState({ page })
      if (target === undefined) void cache.write(key, read)
      return page.messages
    } catch (error) {
      if (target !== undefined && statusOf(error) === 404) {
        store.setState({ isTargetOver: true })
        return undefined
      }
      if (isOpen && !hasServiceRead) store.setState({ readError: error })
      throw error
    } finally {
      if (isOpen) store.setState({ isReady: true, isRetrying: false })
    }
  }

  async function loadOlder() {
    const { page, loadingOlder } = store.getState()
    const [first] = page.messages
    if (!first || !page.has_more || loadingOlder) return
    store.setState({ loadingOlder: true, historyError: '' })
    try {
      const older = await api<ChatPage>(`${newestPath}&before=${encodeURIComponent(first.id)}`)
      const shown = store.getState().page.messages
      if (!isOpen || shown[0]?.id !== first.id) return
      const ids = new Set(shown.map(({ id }) => id))
      const messages = [...fillGaps(older.messages).filter(({ id }) => !ids.has(id)), ...shown]
      beforeOlder()
      store.setState({ page: { messages, has_more: older.has_more } })
    } catch {
      store.setState({ historyError: t('Could not load older messages. Try again.') })
    } finally {
      store.setState({ loadingOlder: false })
    }
  }

  /** Below a target; the newest messages have nothing below them. */
  async function loadNewer() {
    const last = store.getState().page.messages.at(-1)
    if (target === undefined || !last || isLoadingNewer) return
    isLoadingNewer = true
    try {
      const messages = fillGaps(await api<ChatMessage[]>(pathAround(last.id)))
      if (!isOpen) return
      const page = joinPages(store.getState().page, { messages, has_more: true }, true)
      if (page.messages.at(-1)?.id === last.id) {
        void cache.write(key, page)
        store.setState({ isTargetOver: true })
      } else store.setState({ page })
    } catch {
      // The next move down tries again, and the button to the newest message is there.
    } finally {
      isLoadingNewer = false
    }
  }

  /** Replaces the message with the same id: a shown one, or what the conversation opens with after it was left. */
  function updateMessage(message: ChatMessage) {
    changed.set(message.id, message)
    const page = isOpen ? store.getState().page : cache.peek(key)
    if (!page) return
    const messages = page.messages.map((shown) => (shown.id === message.id ? message : shown))
    if (isOpen) store.setState({ page: { ...page, messages } })
    if (target === undefined) void cache.write(key, { ...page, messages })
  }

  /** Whether the screen has nothing to show, and says so. */
  function isMissing() {
    const { readError, page } = store.getState()
    return readError !== undefined && !page.messages.length
  }

  return { store, open, refresh, isMissing, loadOlder, loadNewer, updateMessage }
}

/** Messages without a text or without details come with nulls. One of them must not keep a conversation from showing. */
function fillGaps(messages: ChatMessage[]) {
  return messages.map((message) => ({ ...message, content: message.content ?? '', data: message.data ?? {} }))
}

/** The page that was read, with the shown messages before it, and if wanted those after it, if the two still meet. */
function joinPages(shown: ChatPage, read: ChatPage, keepsNewer = false): ChatPage {
  const [first] = read.messages
  const last = read.messages.at(-1)
  const ids = new Set(read.messages.map(({ id }) => id))
  if (!first || !last || !read.has_more || !shown.messages.some(({ id }) => ids.has(id))) return read
  const older = shown.messages.filter((message) => isBefore(message, first))
  const newer = keepsNewer ? shown.messages.filter((message) => isBefore(last, message)) : []
  return { messages: [...older, ...read.messages, ...newer], has_more: shown.has_more }
}

const isBefore = (one: ChatMessage, other: ChatMessage) =>
  one.created_at < other.created_at || (one.created_at === other.created_at && one.id < other.id)
