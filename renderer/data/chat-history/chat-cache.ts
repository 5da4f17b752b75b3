import type { ChatPage } from '#common/records/chat-message.ts'
import { createCachedRecords } from '../cached-records.ts'

const cachedConversations = 30
export const pageSize = 50

type Options = { records: ReturnType<typeof createCachedRecords<{ page: ChatPage }>> }

/** The newest messages of the conversations written last: in memory for the first frame, on the device for the next start. */
export function createChatCache({ records }: Options) {
  /** The page kept last comes last. */
  const memory = new Map<string, ChatPage>()
  /** How often conversations were cleared: what was being read then must not come back. */
  let clearings = 0

  function keep(key: string, page: ChatPage) {
    memory.delete(key)
    memory.set(key, page)
    const [oldest] = memory.keys()
    if (memory.size > cachedConversations && oldest !== undefined) memory.delete(oldest)
  }

  const peek = (key: string) => memory.get(key)

  async function read(key: string) {
    return memory.get(key) ?? (await records.get(key))?.page
  }

  /** Takes a conversation from the device into memory before its view opens, for that one's first frame. */
  async function prepare(key: string) {
    const before = clearings
    const page = await read(key)
    if (page && !memory.has(key) && clearings === before) keep(key, page)
  }

  function write(key: string, { messages, has_more }: ChatPage) {
    const page = {
      messages: messages.slice(-pageSize),
      has_more: has_more || messages.length > pageSize,
    }
    keep(key, page)
    return records.put(key, { page })
  }

  function clearOwner(prefix: string) {
    clearings += 1
    for (const key of memory.keys()) if (key.startsWith(prefix)) memory.delete(key)
    return records.deleteStartingWith(prefix)
  }

  return { peek, read, prepare, write, clearOwner }
}

export type ChatCache = ReturnType<typeof createChatCache>

/** The page's one. Keys are made of the API's address, the owner and the bot, with colons between. */
export const chatCache = createChatCache({
  records: createCachedRecords<{ page: ChatPage }>({
    database: 'bots-chat-cache',
    store: 'chats',
    limit: cachedConversations,
  }),
})

export const {
  read: readChat,
  peek: peekChat,
  prepare: prepareChat,
  write: writeChat,
  clearOwner: clearChatOwner,
} = chatCache
