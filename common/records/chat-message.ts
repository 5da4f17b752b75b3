import type { Attachment } from './attachment.ts'

type ChatMessageKind =
  | 'text'
  | 'file'
  | 'question'
  | 'connection'
  | 'browser_handoff'
  | 'result'
  | 'job'
  | 'bot_exchange'
  | 'error'

export type QuestionOption = string | { label: string; value?: string; description?: string }

/** Members of `data` by message kind; every kind may carry the first five. */
export type ChatMessageData = {
  attachments?: Attachment[]
  reaction?: string | null
  bot_reaction?: { emoji: string } | null
  /** The message is still being written. */
  streaming?: boolean
  /** Not to be announced. */
  silent?: boolean
  /** Of a message that is still in this device's outbox, or was until just now. */
  outboxState?: 'new' | 'refused' | 'pending' | 'failed' | 'accepted'
  /** The service may have the message although it did not say so. */
  nativeAttempted?: boolean

  /** file: the members of the file itself. */
  path?: string
  size?: number
  bytes?: number
  mimeType?: string
  mime_type?: string
  workspace?: string
  attachment_id?: string
  upload_status?: Attachment['upload_status']
  vision_ready?: boolean
  client_prepared?: boolean

  /** question */
  options?: QuestionOption[]
  multiSelect?: boolean
  allowCustom?: boolean

  /** connection (`name` also of a file and a job) */
  name?: string
  toolkit?: string
  logo?: string
  meta?: { logo?: string }
  description?: string
  url?: string
  connection_id?: string
  connected?: boolean
  auth_status?: string
  expires_at?: string
  run_id?: string

  /** browser_handoff */
  handoff_id?: string
  status?: 'pending' | 'done' | 'skipped'

  /** result */
  result?: unknown

  /** job */
  action?: string
  title?: string

  /** bot_exchange */
  peer_bot?: string
  peer_session?: string
  peer_name?: string
  direction?: 'sent' | 'received'
}

/** One message of a conversation. */
export type ChatMessage = {
  id: string
  /** Of a user's message: the id its client sent it with, the same over all retries. */
  request_id?: string
  role: 'user' | 'assistant'
  kind: ChatMessageKind
  /** Markdown. */
  content: string
  reply_to?: string | null
  created_at: string
  data: ChatMessageData
}

export type ChatPage = {
  /** Oldest first. */
  messages: ChatMessage[]
  has_more: boolean
}
