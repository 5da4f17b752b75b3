import type { ChatMessage } from '#common/records/chat-message.ts'
import { previewKind } from '#renderer/kit/file-types.ts'
import { attachmentFrom, type ShownAttachment } from './attachment.ts'

/** The files of a message; those of one on its way carry their own bytes. */
export function messageFiles({ kind, data }: ChatMessage): ShownAttachment[] {
  // One that says nothing must not hide all others of the conversation.
  const attachments = data.attachments?.filter((file) => file?.path)
  if (attachments?.length) return 'outboxState' in data ? attachments : attachments.map(attachmentFrom)
  return kind === 'file' && data.path ? [attachmentFrom(data)] : []
}

const galleries = new WeakMap<readonly ChatMessage[], ShownAttachment[]>()

/** Every picture of a conversation, for stepping from one to the next. */
export function imagesOf(messages: readonly ChatMessage[]) {
  const known = galleries.get(messages)
  if (known) return known
  const images = messages.flatMap(messageFiles).filter((file) => previewKind(file) === 'image')
  galleries.set(messages, images)
  return images
}
