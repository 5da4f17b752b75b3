import { useSyncExternalStore } from 'react'
import type { createAttachmentDrafts } from './attachment-drafts.ts'

/** The attached files and the messages on their way, together with what can be done about them. */
export function useAttachments(attachments: ReturnType<typeof createAttachmentDrafts>) {
  return { ...attachments, ...useSyncExternalStore(attachments.subscribe, attachments.getSnapshot) }
}
