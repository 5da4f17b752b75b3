import {
  createContext,
  type ReactNode,
  useContext,
  useEffect,
  useLayoutEffect,
  useMemo,
  useState,
  useSyncExternalStore,
} from 'react'
import { useShallow } from 'zustand/shallow'
import type { ChatMessage } from '#common/records/chat-message.ts'
import { requestPath } from '#common/request-path.ts'
import { app, useApp } from '#renderer/app/app.ts'
import { useChatHistory } from '#renderer/data/chat-history.ts'
import { botOfPath, messageOutbox, type OutboxEntry } from '#renderer/data/outbox.ts'
import { useLatest } from '#renderer/kit/use-latest.ts'
import { transcript } from '../composer-handle.ts'
import { conversations, useConversations } from '../conversations.ts'
import { groupExchangeMessages } from '../exchanges/group-exchange-messages.ts'
import { useBotStream } from '../streaming/use-bot-stream.ts'
import { knownMessages, visibleMessages } from '../transcript/transcript-messages.ts'

type ConversationData = {
  history: ReturnType<typeof useChatHistory>
  /** Whether the messages go on to the newest one, rather than stopping somewhere after one that the user came for. */
  hasNewest: boolean
  stream: ReturnType<typeof useBotStream>
  /** What the service has, as far as it is loaded. */
  messages: readonly ChatMessage[]
  /** The user's messages on their way. */
  outgoing: readonly OutboxEntry[]
  /** Both together. What is being written now shows only where it follows the message before it. */
  visible: readonly ChatMessage[]
  rows: ReturnType<typeof groupExchangeMessages>
}

const Conversation = createContext<ConversationData | null>(null)
const UpdateMessage = createContext<(message: ChatMessage) => void>(() => {})
const LatestConversation = createContext<() => ConversationData>(() => {
  throw new Error('No conversation around this screen')
})

/** Reads the selected bot's conversation, once for all screens that show something of it. */
export function ConversationProvider({ children }: { children: ReactNode }) {
  const owner = app().account.id
  const selected = useApp((state) => state.selected)
  const runs = useConversations((state) => state.runs)
  const target = useApp(({ messageTarget }) => messageTarget)
  const targetId = target?.bot === selected ? target?.id : undefined
  const outbox = useSyncExternalStore(messageOutbox.subscribe, messageOutbox.getSnapshot)
  const outgoing = useMemo(
    () => outbox.filter(({ path }) => selected && botOfPath(path) === selected),
    [outbox, selected],
  )

  const history = useSame(useChatHistory(owner, selected, targetId))
  const stream = useSame(useBotStream(owner, selected, runs, refreshSelected))
  const hasNewest = !targetId
  const messages = useMemo(
    () => (hasNewest ? knownMessages(history.messages, stream.messages) : history.messages),
    [history.messages, stream.messages, hasNewest],
  )
  const visible = useMemo(
    () => (hasNewest ? visibleMessages(messages, outgoing) : messages),
    [messages, outgoing, hasNewest],
  )
  const rows = useMemo(() => groupExchangeMessages(visible, selected ?? ''), [visible, selected])

  const { refresh, isMissing, isTargetOver } = history
  useLayoutEffect(() => {
    if (isTargetOver) app().set({ messageTarget: null })
  }, [isTargetOver])

  useEffect(() => {
    if (selected) return conversations().openConversation(selected, { refresh, isMissing })
  }, [selected, refresh, isMissing])

  useEffect(() => {
    transcript.pin = history.pin
  }, [history.pin])

  // The outbox lets go of what the history shows.
  // biome-ignore lint/correctness/useExhaustiveDependencies: a new delivery may have its saved twin on screen already.
  useEffect(() => {
    if (!selected) return
    const saved = messages.flatMap(({ id, request_id = '' }) => [id, request_id])
    void messageOutbox.reconcile(requestPath('bots', selected, 'messages'), saved)
  }, [selected, messages, outgoing])

  const typingSince = stream.typing?.startedAt
  useEffect(() => {
    conversations().sending.follow(typingSince)
  }, [typingSince])

  const isFollowing = stream.isLoading
  useEffect(() => {
    if (isFollowing) return () => conversations().set({ typingSubmission: null })
  }, [isFollowing])

  const conversation = useSame({ history, hasNewest, stream, messages, outgoing, visible, rows })
  const latest = useLatest(conversation)
  const [getLatest] = useState(() => () => latest.current)

  return (
    <LatestConversation value={getLatest}>
      <UpdateMessage value={history.updateMessage}>
        <Conversation value={conversation}>{children}</Conversation>
      </UpdateMessage>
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

/** Replaces a message of this conversation, also when its user has gone to another one meanwhile. */
export function useUpdateMessage() {
  return useContext(UpdateMessage)
}

export function useConversation() {
  const conversation = useContext(Conversation)
  if (!conversation) throw new Error('No conversation around this screen')
  return conversation
}
