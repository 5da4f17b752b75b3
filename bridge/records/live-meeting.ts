import type { Attachment } from '#common/records/attachment.ts'

/** A question to the bot that follows a meeting while it is recorded, or the bot's answer. */
export type LiveChatMessage = {
  /** "user:" and the request id until the service has saved a question. */
  id: string
  role: 'user' | 'assistant'
  /** Markdown when the bot wrote it. */
  content: string
  attachments: Attachment[]
  /** ISO 8601. */
  created_at: string
}

export type LiveMeetingState = {
  enabled: boolean
  status: 'connecting' | 'retrying' | 'unavailable' | 'live' | 'reconnecting' | 'complete' | 'failed'
  botName: string
  transcript: string
  /** Empty when there is nothing to explain. */
  error: string
  /** The bot's messages only. */
  replies: LiveChatMessage[]
  /** Absent until the first question. */
  messages?: LiveChatMessage[]
  /** The bot works on a question, or one waits. */
  working?: boolean
  /** What the bot is doing, or empty. */
  activity?: string
}

/** Asks for the transcript that a question in the bot's own chat needs, or tells that it has arrived. */
export type LiveSnapshotRequest = {
  /** The recording's id. */
  id: string
  request_id: string
  bot_id: string
  /** The service accepted the question: the next one starts after this snapshot. */
  ack?: boolean
}

export type TranscriptSnapshot = {
  version: 1
  text: string
  /** Where the transcript stood when the snapshot was cut. */
  through: number
  /** The bot that is asked. */
  scope: string
}

export type LiveQuestionRequest = {
  /** The recording's id. */
  meeting_id: string
  /** At most 10,000 characters; blank only with attachments. */
  content: string
  request_id: string
  attachment_ids?: string[]
}

export type LiveAttachmentUpload = {
  /** The recording's id. */
  meeting_id: string
  id: string
  name: string
  mimeType: string
  /** At most 25 MiB. */
  bytes: Uint8Array
}
