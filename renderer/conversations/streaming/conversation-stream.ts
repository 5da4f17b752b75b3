import type { ChatMessage } from '#common/records/chat-message.ts'
import { joinRetryDelay, mostJoinRetries } from '#common/run-stream/join-retries.ts'
import { publicRunStream } from '#common/run-stream/public-run-stream.ts'
import type { RunStreamEvent } from '#common/run-stream/run-stream-event.ts'
import { toolDescription } from '#common/run-stream/tool-activity.ts'
import {
  acceptedChat,
  type ChatSubmission,
  submitChatRequest,
  type TransportOf,
} from '#renderer/data/runs.ts'

export type StreamedMessage = ChatMessage & { bot_id: string }

/** When a bot began to write its answer, and in which run. */
export type Typing = { run: string; startedAt: string }

type State = {
  /** The run being followed. */
  run: string | null
  /** What came in all runs since the conversation was opened; the newest version of each message. */
  messages: readonly StreamedMessage[]
  typing: Typing | null
  activity: string | null
  /** The run has ended, or can't be followed. */
  finished: boolean
}

type FollowOptions = {
  run: string
  transport: TransportOf
  /** Reads the saved conversation again: after each join it has what the stream told. */
  refresh: () => Promise<unknown>
}

/** One bot's conversation as it happens: what its current run posts, types and does. */
export function createConversationStream(owner: string, bot: string) {
  const messages = new Map<string, StreamedMessage>()
  const listeners = new Set<() => void>()
  let state: State = { run: null, messages: [], typing: null, activity: null, finished: false }
  let published = state
  let publishing: ReturnType<typeof setTimeout> | undefined
  /** May be ahead of the run being followed: that one's doings are old news then. */
  let newestRun: string | null = null

  function publish() {
    clearTimeout(publishing)
    publishing = undefined
    published = state
    for (const listener of listeners) listener()
  }

  /** A run that is joined late tells all its news in one go, which is worth one drawing, not hundreds. */
  function collect(change: Partial<State>) {
    state = { ...state, ...change }
    publishing ??= setTimeout(publish)
  }

  function set(change: Partial<State>) {
    state = { ...state, ...change }
    publish()
  }

  /** Stays with a run until it ends or the returned function is called. */
  function follow({ run, transport, refresh }: FollowOptions) {
    const stopping = new AbortController()
    const { signal } = stopping
    let timer: ReturnType<typeof setTimeout> | undefined

    async function join(retries = 0) {
      let hasFailed = false
      try {
        for await (const { event, data } of publicRunStream(
          { owner, bot, run },
          signal,
          transport,
          acceptedChat,
        )) {
          if (signal.aborted) return
          if (event === 'custom') take(data)
          else if (newestRun === run) collect({ activity: toolDescription(data.messages) })
        }
      } catch {
        // The next join shows whether it was the network, the service or the run itself.
        hasFailed = true
      }
      if (signal.aborted) return
      await refresh().catch(() => {})
      if (signal.aborted) return
      if (hasFailed && retries < mostJoinRetries) {
        timer = setTimeout(join, joinRetryDelay(retries), retries + 1)
      } else set({ finished: true, activity: null })
    }

    newestRun = run
    set({ run, activity: null, finished: false })
    void join()
    return () => {
      stopping.abort()
      clearTimeout(timer)
      set({ run: null, activity: null, finished: false })
    }
  }

  function take(event: RunStreamEvent) {
    if (event.type === 'typing') {
      collect({ typing: { run: event.run_id, startedAt: event.started_at } })
    } else if (event.type === 'message' && isMessage(event.message)) {
      const { message } = event
      messages.delete(message.id)
      messages.set(message.id, { ...message, bot_id: bot })
      collect({ messages: [...messages.values()] })
    }
  }

  /** Sends a message beside whatever is being followed. It goes its way even if this conversation is left. */
  const submit: ChatSubmission = async (body, beforeSubmit, transport) => {
    const answer = await submitChatRequest(owner, bot, body, transport, beforeSubmit)
    newestRun = answer.run_id
    if (newestRun !== state.run) set({ activity: null })
    return answer
  }

  return {
    follow,
    submit,
    getSnapshot: () => published,
    subscribe(listener: () => void) {
      listeners.add(listener)
      return () => void listeners.delete(listener)
    },
  }
}

function isMessage(message: Partial<ChatMessage> | undefined) {
  return Boolean(message?.id) && (message?.role === 'assistant' || message?.role === 'user')
}
