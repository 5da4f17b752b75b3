import { useDeferredValue, useEffect, useLayoutEffect, useMemo } from 'react'
import { useStore } from 'zustand'
import type { ChatPage } from '#common/records/chat-message.ts'
import { account, perAccount } from './account.ts'
import { chatCache } from './chat-history/chat-cache.ts'
import { createConversationHistory } from './chat-history/conversation-history.ts'
import { createTranscriptScroll, type ReadingPlace } from './chat-history/transcript-scroll.ts'
import { apiBase } from './client.ts'

export { peekChat } from './chat-history/chat-cache.ts'

type Id = string | null | undefined

/**
 * The messages of the open conversation and the scrolling of its transcript: `ref={scroll} onScroll={onScroll}`.
 * With a `target` they are those around that message. The caller decides when to `refresh`.
 */
export function useChatHistory(owner: Id, bot: Id, target?: Id) {
  const { history, transcript } = useMemo(() => openConversation(owner, bot, target), [owner, bot, target])
  const state = useStore(history.store)
  const newest = useMemo(() => ({ history, state, last: state.page.messages.at(-1) }), [history, state])
  const deferred = useDeferredValue(newest)
  // Older messages come while the user scrolls, so they are rendered in pieces; what is new shows at once.
  const isOlderOnly = deferred.history === history && deferred.last === newest.last
  const { page, isReady, readError, isRetrying, loadingOlder, historyError } = (
    isOlderOnly ? deferred : newest
  ).state
  const { showScrollToBottom } = useStore(transcript.store)

  useEffect(() => history.open(), [history])
  // biome-ignore lint/correctness/useExhaustiveDependencies: a changed page is the reason to settle.
  useLayoutEffect(() => transcript.settle(), [transcript, page])
  useLayoutEffect(transcript.measure)

  return {
    messages: page.messages,
    hasMore: page.has_more,
    initialLoading: Boolean(owner && bot) && !isReady,
    readError,
    isRetrying,
    isTargetOver: state.isTargetOver,
    loadingOlder,
    historyError,
    showScrollToBottom,
    refresh: history.refresh,
    isMissing: history.isMissing,
    loadOlder: history.loadOlder,
    updateMessage: history.updateMessage,
    scroll: transcript.scroll,
    onScroll: transcript.onScroll,
    follow: transcript.follow,
    scrollToBottom: transcript.scrollToBottom,
    pin: transcript.pin,
  }
}

/** How the conversation that was on view last was left. Elsewhere another bot may be chosen meanwhile. */
const lastView = perAccount(() => ({ left: undefined as Left | undefined }))
type Left = { key: string; page: ChatPage; place: ReadingPlace }

function openConversation(owner: Id, bot: Id, target: Id) {
  const isChosen = Boolean(owner && bot)
  const key = isChosen ? `${apiBase()}:${owner}:${bot}` : ''
  const view = lastView()
  const findLeft = () => (view.left?.key === key && !target ? view.left : undefined)
  const transcript = createTranscriptScroll({
    follows: !target,
    takePlace() {
      const place = findLeft()?.place
      view.left = undefined
      return place
    },
    keepPlace(place) {
      view.left = place && { key, place, page: history.store.getState().page }
    },
    nearBottom: () => void history.loadNewer(),
    nearTop() {
      // After a failure the user decides when to try again.
      if (!history.store.getState().historyError) void history.loadOlder()
    },
  })
  const history = createConversationHistory({
    bot: (isChosen && bot) || undefined,
    key,
    target: target || undefined,
    left: findLeft()?.page,
    api: account().api,
    cache: chatCache,
    beforeOlder: transcript.holdPosition,
  })
  /** Shows what is about to appear at the end, also of the conversation that is opened next. */
  function pin() {
    transcript.atBottom.current = true
    view.left = undefined
  }
  return { history, transcript: { ...transcript, pin } }
}
