import type { ChatMessage } from '#common/records/chat-message.ts'

/** A message as the conversation shows it before the service has it. */
export function userMessage(id: string, content: string, reply_to?: string | null): ChatMessage {
  return {
    id,
    request_id: id,
    role: 'user',
    kind: 'text',
    content,
    ...(reply_to && { reply_to }),
    created_at: new Date().toISOString(),
    data: {},
  }
}
