import type { ChatPage } from '#common/records/chat-message.ts'
import type { createCachedRecords } from '../cached-records.ts'

export const cachedConversations = 30
export const pageSize = 50

type Options = { records: ReturnType<typeof createCachedRecords<{ page: ChatPage }>> }

/** The newest messages of the conversations written last: in memory for the first frame, on the device for the next start. */
export function createChatCache({ records }: Options) {
  /** The page written last comes last. */
  const memory = new Map<string, ChatPage>()

  const peek = (key: string) => memory.get(key)

  async function read(key: string) {
    return memory.get(key) ?? (await records.get(key))?.page
  }

  function write(key: string, { messages, has_more }: ChatPage) {
    const page = {
      messages: messages.slice(-pageSize),
      has_more: has_more || messages.length > pageSize,
    }
    memory.delete(key)
    memory.set(key, page)
    const [oldest] = memory.keys()
    if (memory.size > cachedConversations && oldest !== undefined) memory.delete(oldest)
    return records.put(key, { page })
  }

  function clearOwner(prefix: string) {
    for (const key of memory.keys()) if (key.startsWith(prefix)) memory.delete(key)
    return records.deleteStartingWith(prefix)
  }

  return { peek, read, write, clearOwner }
}

export type ChatCache = ReturnType<typeof createChatCache>
