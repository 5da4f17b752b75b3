import { randomUUID } from 'node:crypto'
import type { Bot } from '#common/records/bot.ts'
import type { ChatMessage } from '#common/records/chat-message.ts'
import type { Job } from '#common/records/job.ts'
import type { Run } from '#common/records/run.ts'
import type { ThreadEvent } from '#common/records/thread-event.ts'
import type { Change, SignedInUser } from './contract.ts'
import type { StoredFile } from './stored-files.ts'

/** Everything the services know of one user. */
export type Account = {
  user: SignedInUser
  bots: Bot[]
  /** By bot id, oldest first. */
  messages: Map<string, ChatMessage[]>
  jobs: Map<string, Job[]>
  runs: Map<string, Run[]>
  /** Answers of the plain routes ("/settings", "/meetings", …) by their path; the routes say what a missing one means. */
  documents: Map<string, unknown>
  /** By attachment id. */
  files: Map<string, StoredFile>
}

/** The state behind every local service. It lives in memory and ends with the process. */
export function createWorld({ furnish }: { furnish?: (account: Account) => void } = {}) {
  const accounts = new Map<string, Account>()
  const listeners = new Set<(event: ThreadEvent) => void>()

  /** Signing in with a new address makes the account, as the hosted service does. */
  function accountOf(email: string) {
    const known = [...accounts.values()].find((account) => account.user.email === email)
    if (known) return known
    const account: Account = {
      user: { id: randomUUID(), email, user_metadata: {}, created_at: new Date().toISOString() },
      bots: [],
      messages: new Map(),
      jobs: new Map(),
      runs: new Map(),
      documents: new Map(),
      files: new Map(),
    }
    accounts.set(account.user.id, account)
    furnish?.(account)
    return account
  }

  /** Tells every client of the user that something changed: a row of the live feed. */
  function announce(userId: string, { type, operation = 'INSERT', entity, bot, peer }: Change) {
    const event: ThreadEvent = {
      id: randomUUID(),
      user_id: userId,
      event_type: type,
      operation,
      entity_id: entity,
      bot_id: bot ?? null,
      peer_bot_id: peer ?? null,
    }
    for (const listener of listeners) listener(event)
    return event
  }

  function onAnnounce(listener: (event: ThreadEvent) => void) {
    listeners.add(listener)
    return () => void listeners.delete(listener)
  }

  return { accounts, accountOf, announce, onAnnounce }
}

export type World = ReturnType<typeof createWorld>
