import { useLayoutEffect, useRef, useState, useSyncExternalStore } from 'react'
import { toast } from 'sonner'
import { enqueueMessage } from '#renderer/data/outbox.ts'
import { uploadChatAttachment } from '#renderer/data/uploads.ts'
import { createAttachmentDrafts } from './attachment-drafts.ts'

/** The signed-in user's attached files and the messages that take them along; `onSent` hears when the outbox has one. */
export function useAttachments(owner: string | null, onSent: (bot: string, id: string) => void) {
  const latest = useRef(onSent)
  const [attachments] = useState(() =>
    createAttachmentDrafts({
      upload: uploadChatAttachment,
      enqueue: enqueueMessage,
      onSent: (bot, id) => latest.current(bot, id),
      showError: (text) => void toast.error(text),
    }),
  )
  useLayoutEffect(() => {
    latest.current = onSent
  })
  useLayoutEffect(() => {
    attachments.setOwner(owner)
    return () => attachments.setOwner(null)
  }, [attachments, owner])

  return { ...attachments, ...useSyncExternalStore(attachments.subscribe, attachments.getSnapshot) }
}
