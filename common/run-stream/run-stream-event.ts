import type { ChatMessage } from '../records/chat-message.ts'

/** What a bot or one of its workers tells on the stream of its run. Readers pass over types they don't know. */
export type RunStreamEvent = {
  bot_id: string
  /** The public id: the one that came back when the message was sent. */
  run_id: string
} & (
  | { type: 'message'; message: ChatMessage }
  | { type: 'typing'; started_at: string }
  | {
      type: 'tool_call'
      call_id: string
      phase: 'start' | 'finish'
      /** On "start": what the bot does, as its user reads it. */
      description?: string
    }
  | {
      type: 'worker_activity'
      call_id: string
      phase: 'start' | 'finish'
      /** On "start": what the worker does. */
      activity?: string
      generated_at: string
    }
)

/** Whether an event tells of a step with all that it takes to match its start and its finish. */
export function isStep({ call_id, phase }: { call_id?: unknown; phase?: unknown }) {
  return typeof call_id === 'string' && (phase === 'start' || phase === 'finish')
}
