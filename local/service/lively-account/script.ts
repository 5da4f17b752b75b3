import { randomUUID } from 'node:crypto'
import type { ChatMessage } from '#common/records/chat-message.ts'
import { attachmentOf } from '../stored-files.ts'
import type { Account } from '../world.ts'
import { iso } from './days.ts'

type Line = Partial<ChatMessage> & {
  role: ChatMessage['role']
  /** Shared in the message, or as the message itself when its kind is "file". */
  file?: { name: string; mimeType: string; text: string }
  /** Minutes after the line before. */
  after?: number
}

/** A stretch of conversation: when it began, then line by line. */
export type Scene = [start: number, ...lines: Line[]]

export const me = (content: string, details: Partial<Line> = {}): Line => ({
  role: 'user',
  content,
  ...details,
})
export const bot = (content: string, details: Partial<Line> = {}): Line => ({
  role: 'assistant',
  content,
  ...details,
})

/** Turns scenes into the messages of a bot's conversation. */
export function playScenes(account: Account, botId: string, scenes: Scene[]): ChatMessage[] {
  return scenes.flatMap(([start, ...lines]) => {
    let time = start
    return lines.map(({ file, after = 1, ...line }, index) => {
      if (index > 0) time += after * 60_000
      const message: ChatMessage = {
        id: randomUUID(),
        kind: 'text',
        content: '',
        created_at: iso(time),
        ...line,
        data: { ...line.data },
      }
      if (line.role === 'user') message.request_id = randomUUID()
      if (file) {
        const bytes = new TextEncoder().encode(file.text)
        const stored = {
          id: randomUUID(),
          bot: botId,
          name: file.name,
          mimeType: file.mimeType,
          size: bytes.byteLength,
          bytes,
        }
        account.files.set(stored.id, stored)
        const attachment = attachmentOf(account, stored)
        message.data =
          line.kind === 'file'
            ? { ...message.data, ...attachment }
            : { ...message.data, attachments: [attachment] }
      }
      return message
    })
  })
}
