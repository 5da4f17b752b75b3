import { eachAccount } from './account.ts'
import { clearBotLists } from './bot-list-cache.ts'
import { clearChatOwner } from './chat-history/chat-cache.ts'
import { apiBase } from './client.ts'
import { clearLibraryOwner } from './library-cache.ts'

/**
 * Forgets what this device remembers of an account once it has signed out. All caches are listed here: one that isn't
 * loaded at that moment wouldn't hear of it.
 */
export function forgetAccounts() {
  return eachAccount(({ id, signal }) => {
    if (!id) return
    signal.addEventListener('abort', () => {
      const prefix = `${apiBase()}:${id}:`
      for (const clear of [clearBotLists, clearChatOwner, clearLibraryOwner]) void clear(prefix)
    })
  })
}
