import type { LiveAttachmentUpload, RecordingStateSnapshot, WidgetCommand } from '#bridge/contract.ts'
import type { Attachment } from '#common/records/attachment.ts'

/** What the floating overlay asks of the recording. */
type OverlayRequests = {
  state: () => RecordingStateSnapshot
  command: (action: WidgetCommand) => Promise<void>
  /** One of the overlay's menus was opened or closed. */
  configure: (isOpen: boolean) => void
  question: (content: string, requestId: string, attachmentIds?: string[]) => Promise<unknown>
  upload: (file: LiveAttachmentUpload) => Promise<Attachment>
  /** What the meeting's bot has answered so far is on view. */
  answersAreSeen: () => void
  /** The end prompt with this id is really on screen. */
  endPromptReady: (id: string) => void
}

export type RecordingOverlay = {
  /** Shows, places or hides the overlay as the state says now. */
  update: () => void
  /** From 0 to 1. */
  audioLevel: (level: number) => void
  /** Its user reads there what the meeting's bot answers. */
  isChatOpen: () => boolean
  destroy: () => void
}

export type CreateOverlay = (requests: OverlayRequests) => RecordingOverlay
