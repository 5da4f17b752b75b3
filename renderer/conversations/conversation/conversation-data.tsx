import {
  createContext,
  type ReactNode,
  useContext,
  useEffect,
  useLayoutEffect,
  useMemo,
  useRef,
  useState,
  useSyncExternalStore,
} from 'react'
import { useShallow } from 'zustand/shallow'
import type { ChatMessage } from '#common/records/chat-message.ts'
import { requestPath } from '#common/request-path.ts'
import { app, useApp } from '#renderer/app/app.ts'
import { transcript } from '#renderer/conversations/composer-handle.ts'
import { conversations, useConversations } from '#renderer/conversations/conversations.ts'
import { groupExchangeMessages } from '#renderer/conversations/exchanges/group-exchange-messages.ts'
import { useBotStream } from '#renderer/conversations/streaming/use-bot-stream.ts'
import { useChatHistory } from '#renderer/data/chat-history.ts'
import { messageOutbox } from '#renderer/data/outbox.ts'
import { knownMessages, visibleMessages } from './transcript-messages.ts'

export type ConversationData = {
  history: ReturnType<typeof useChatHistory>
  stream: ReturnType<typeof useBotStream>
  /** What the service has. */
  messages: readonly ChatMessage[]
  /** With the user's messages that are still on their way. */
  visible: readonly ChatMessage[]
  rows: ReturnType<typeof groupExchangeMessages>
}

const Conversation = createContext<ConversationData | null>(null)
const LatestConversation = createContext<() => ConversationData>(() => {
  throw new Error('No conversation around this screen')
})

/** Reads the selected bot's conversation, once for all screens that show something of it. */
export function ConversationProvider({ children }: { children: ReactNode }) {
  const owner = app().account.id
  const selected = useApp((state) => state.selected)
  const runs = useConversations((state) => state.runs)
  const optimistic = useConversations(({ optimisticMessages }) => optimisticMessages)
  const target = useApp(({ messageTarget }) => messageTarget)
  const targetId = target?.bot === selected ? target?.id : undefined
  const deliveries = useSyncExternalStore(messageOutbox.subscribe, messageOutbox.getSnapshot)

  const history = useSame(useChatHistory(owner, selected, targetId))
  const stream = useSame(useBotStream(owner, selected, runs, refreshSelected))
  const messages = useMemo(
    () => knownMessages(history.messages, stream.messages),
    [history.messages, stream.messages],
  )
  const visible = useMemo(
    () => visibleMessages(messages, { bot: selected, deliveries, optimistic }),
    [messages, selected, deliveries, optimistic],
  )
  const rows = useMemo(() => groupExchangeMessages(visible, selected ?? ''), [visible, selected])

  useEffect(() => {
    if (selected) return conversations().openConversation(selected, history.refresh)
  }, [selected, history.refresh])

  useEffect(() => {
    transcript.pin = () => {
      history.atBottom.current = true
    }
  }, [history.atBottom])

  // The outbox lets go of what the history shows.
  // biome-ignore lint/correctness/useExhaustiveDependencies: a new delivery may have its saved twin on screen already.
  useEffect(() => {
    if (!selected) return
    const saved = messages.flatMap(({ id, request_id = '' }) => [id, request_id])
    void messageOutbox.reconcile(requestPath('bots', selected, 'messages'), saved)
  }, [selected, messages, deliveries])

  const typingSince = stream.typing?.startedAt
  useEffect(() => {
    conversations().sending.follow({ messages, deliveries, typingSince })
  }, [messages, deliveries, typingSince])

  const isFollowing = stream.isLoading
  useEffect(() => {
    if (isFollowing) return () => conversations().set({ typingSubmission: null })
  }, [isFollowing])

  const conversation = useSame({ history, stream, messages, visible, rows })
  const latest = useRef(conversation)
  useLayoutEffect(() => {
    latest.current = conversation
  })
  const [getLatest] = useState(() => () => latest.current)

  return (
    <LatestConversation value={getLatest}>
      <Conversation value={conversation}>{children}</Conversation>
    </LatestConversation>
  )
}

/** Gives the same object again while its members are the same: a new one renders the whole transcript. */
function useSame<Value>(value: Value) {
  return useShallow((given: Value) => given)(value)
}

async function refreshSelected() {
  const { get, fail } = app()
  const { selected } = get()
  if (selected) await conversations().refreshBot(selected, 'chat').catch(fail)
}

/** For what happens on a click: reading the conversation only then spares a long transcript from rendering again. */
export function useLatestConversation() {
  return useContext(LatestConversation)
}

export function useConversation() {
  const conversation = useContext(Conversation)
  if (!conversation) throw new Error('No conversation around this screen')
  return conversation
}
