import { randomUUID } from 'node:crypto'
import { plainTextPreview } from '#common/message-text/plain-text-preview.ts'
import type { Attachment } from '#common/records/attachment.ts'
import type { ChatMessage } from '#common/records/chat-message.ts'
import type { ServiceContext } from './context.ts'
import { attachmentOf, type StoredFile } from './stored-files.ts'
import type { Account } from './world.ts'

type NewMessage = Pick<ChatMessage, 'role'> & Partial<ChatMessage>

/** Makes a message that comes after all others: histories are ordered by time, then by id. */
export function composeMessage(
  { now }: Pick<ServiceContext, 'now'>,
  account: Account,
  bot: string,
  message: NewMessage,
): ChatMessage {
  const last = account.messages.get(bot)?.at(-1)
  const time = Math.max(now(), last ? Date.parse(last.created_at) + 1 : 0)
  return {
    id: randomUUID(),
    kind: 'text',
    content: '',
    created_at: new Date(time).toISOString(),
    data: {},
    ...message,
  }
}

/** Keeps a new message, or the newer text of a known one, and tells every client. */
export function saveMessage({ world }: ServiceContext, account: Account, bot: string, message: ChatMessage) {
  const messages = account.messages.get(bot) ?? []
  account.messages.set(bot, messages)
  const known = messages.findIndex(({ id }) => id === message.id)
  if (known >= 0) messages[known] = message
  else {
    const later = messages.findIndex(({ created_at }) => created_at > message.created_at)
    messages.splice(later < 0 ? messages.length : later, 0, message)
    const owner = account.bots.find(({ id }) => id === bot)
    if (owner) {
      owner.preview = plainTextPreview(message.content).slice(0, 200) || message.data.name || owner.preview
      owner.updated_at = message.created_at
      if (message.role === 'assistant') owner.unread += 1
    }
  }
  world.announce(account.user.id, { type: 'messages', entity: message.id, bot })
  return message
}

/** Messages that were sent with a file still on its way learn that it has arrived. */
export function refreshAttachments(context: ServiceContext, account: Account, file: StoredFile) {
  const isOld = ({ attachment_id, upload_status }: Attachment) =>
    attachment_id === file.id && upload_status !== 'ready'
  for (const message of account.messages.get(file.bot) ?? []) {
    if (!message.data.attachments?.some(isOld)) continue
    const attachments = message.data.attachments.map((old) =>
      isOld(old) ? attachmentOf(account, file) : old,
    )
    saveMessage(context, account, file.bot, { ...message, data: { ...message.data, attachments } })
  }
}
