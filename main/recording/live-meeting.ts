import type { LiveMeetingState, TranscriptSnapshot } from '#bridge/contract.ts'
import type { Attachment } from '#common/records/attachment.ts'

/** The running transcript of one recording, and the questions about it. */
export type LiveMeeting = {
  /** The recording's. */
  readonly id: string
  readonly state: LiveMeetingState
  /** Of the bot that answers; absent until the service has named it. */
  readonly botId?: string
  /** The platform that questions are said to be about. */
  referenceSource: string
  question: (content: string, requestId: string, attachmentIds?: string[]) => Promise<unknown>
  uploadAttachment: (id: string, name: string, mimeType: string, bytes: Uint8Array) => Promise<Attachment>
  snapshotForChat: (requestId: string, botId: string) => Promise<TranscriptSnapshot>
  acknowledgeChat: (requestId: string) => Promise<void>
  /** Deletes the meeting on the service; one that isn't there any more counts as deleted. */
  cancel: () => Promise<void>
  dispose: () => void
}
