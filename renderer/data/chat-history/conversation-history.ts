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
  const remembered = cached && keepOlder(left, cached)
  const store = createStore(() => ({
    page: remembered ?? emptyPage,
    /** Whether `page` is what there is to show, rather than nothing yet. */
    isReady: remembered !== undefined,
    /** Why the service has never answered, so that an empty page may hide a long conversation. */
    readError: undefined as unknown,
    /** It is asked once more. */
    isRetrying: false,
    /** The service doesn't have the message any more that these should be around. */
    isTargetGone: false,
    loadingOlder: false,
    historyError: '',
  }))
  const messagesPath = bot === undefined ? '' : requestPath('bots', bot, 'messages')
  const newestPath = `${messagesPath}?page=true&limit=${pageSize}`
  let isOpen = true
  let hasServiceRead = false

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
    try {
      const path = target === undefined ? newestPath : `${messagesPath}?around=${encodeURIComponent(target)}`
      const answer = await api<ChatPage | ChatMessage[]>(path)
      if (!isOpen) return undefined
      const read = Array.isArray(answer)
        ? { messages: fillGaps(answer), has_more: target !== undefined || answer.length >= pageSize }
        : { ...answer, messages: fillGaps(answer.messages) }
      const page = target === undefined ? keepOlder(store.getState().page, read) : read
      hasServiceRead = true
      store.setState({ page })
      if (target === undefined) void cache.write(key, read)
      return page.messages
    } catch (error) {
      if (target !== undefined && statusOf(error) === 404) {
        store.setState({ isTargetGone: true })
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

  /** Replaces the message with the same id: a shown one, or what the conversation opens with after it was left. */
  function updateMessage(message: ChatMessage) {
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

  return { store, open, refresh, isMissing, loadOlder, updateMessage }
}

/** Messages without a text or without details come with nulls. One of them must not keep a conversation from showing. */
function fillGaps(messages: ChatMessage[]) {
  return messages.map((message) => ({ ...message, content: message.content ?? '', data: message.data ?? {} }))
}

/** The newest page, below the older messages that the user has already loaded if the two still meet. */
function keepOlder(shown: ChatPage, newest: ChatPage): ChatPage {
  const [first] = newest.messages
  const ids = new Set(newest.messages.map(({ id }) => id))
  if (!first || !newest.has_more || !shown.messages.some(({ id }) => ids.has(id))) return newest
  const older = shown.messages.filter(
    ({ created_at, id }) =>
      created_at < first.created_at || (created_at === first.created_at && id < first.id),
  )
  return { messages: [...older, ...newest.messages], has_more: shown.has_more }
}
