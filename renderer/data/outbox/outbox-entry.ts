import type { ChatMessage } from '#common/records/chat-message.ts'
import type { LocalAttachment } from '../uploads/local-attachment.ts'
import type { ClientContext } from './client-context.ts'

/** A message as its sender gave it. Bots get `content` and `request_id`, the insights assistant `question` and `id`. */
export type MessageBody = {
  request_id?: string
  id?: string
  content?: string
  question?: string
  mode?: string
  reply_to?: string | null
  attachments?: LocalAttachment[]
}

/** A user's message, from the moment it is sent until the history of its conversation shows it. */
export type OutboxEntry = {
  owner: string
  /** The id that every attempt carries, so that the service can tell a repeated message from a new one. */
  id: string
  /** The conversation. */
  path: string
  body: MessageBody & { client_context: ClientContext }
  createdAt: string
  /** Not on the device yet: 'new', or 'refused' if its files can't be taken. All others are stored until accepted. */
  state: 'new' | 'refused' | 'pending' | 'failed' | 'accepted'
  /** The agent runtime may have the message already: it is asked before anything is sent again. */
  nativeAttempted: boolean
  /** Since when it is being handed over, or has been. */
  leftAt?: string
}

const botMessages = /^\/bots\/([^/]+)\/messages$/

/** Whether a conversation is with a bot and not with the insights assistant. */
export const isBotConversation = (path: string) => botMessages.test(path)

/** Whether a request is a message, which goes through the outbox. */
export function isMessagePost(path: string, method: string) {
  return method === 'POST' && (path === '/insights' || isBotConversation(path))
}

/** The bot that a conversation path leads to; nothing for the insights assistant. */
export function botOfPath(path: string) {
  const bot = botMessages.exec(path)?.[1]
  return bot && decodeURIComponent(bot)
}

/** Whether a stored message can be shown and sent. A damaged one must not hold up all others. */
export function isWhole({ path, body }: Partial<OutboxEntry>) {
  const files: unknown = body?.attachments ?? []
  return Boolean(path && body) && Array.isArray(files) && files.every(Boolean)
}

/** Whether the message is still here, and will come after all that the service has by then. */
export function isWaiting({ state, leftAt }: OutboxEntry) {
  return (state === 'new' || state === 'pending') && !leftAt
}

/** What a conversation shows of a message until its history has it. */
export function outboxMessage({ id, body, createdAt, leftAt, state, nativeAttempted }: OutboxEntry) {
  const attachments = body.attachments?.map((file) => {
    if (state === 'accepted') return file
    const isThere = file.workspace && file.upload_status !== 'pending'
    // Until its user sends the message again, nothing waits for a file that the service has nothing of.
    const isLost = state === 'refused' || (state === 'failed' && !file.workspace)
    const waiting = isLost ? ('error' as const) : ('uploading' as const)
    return { ...file, id: file.path, file: file.blob, status: isThere ? ('ready' as const) : waiting }
  })
  return {
    id,
    request_id: id,
    role: 'user',
    kind: 'text',
    content: body.content ?? body.question ?? '',
    reply_to: body.reply_to,
    created_at: leftAt ?? createdAt,
    data: { attachments, outboxState: state, nativeAttempted },
  } satisfies ChatMessage
}
