import { desktop } from '#renderer/data/desktop.ts'
import { tabMemory } from '#renderer/data/device-memory.ts'

/** An e-mailed code that the user hasn't typed in yet. Kept in the tab, so that a reload returns to it. */
export type PendingSignInCode = {
  /** Trimmed and in lower case. */
  email: string
  /** When the code was asked for, in milliseconds since the epoch. */
  sentAt: number
}

export const pendingCodeKey = 'korvel-web-pending-code'

const validFor = 10 * 60_000

const memory = tabMemory<unknown>(pendingCodeKey)

export function readPendingCode(): PendingSignInCode | undefined {
  if (desktop) return undefined
  const stored = memory.read()
  if (isPendingCode(stored)) return { email: stored.email, sentAt: stored.sentAt }
  memory.forget()
  return undefined
}

export function savePendingCode(code?: PendingSignInCode) {
  if (code) memory.write(code)
  else memory.forget()
}

function isPendingCode(value: unknown): value is PendingSignInCode {
  if (typeof value !== 'object' || value === null) return false
  const { email, sentAt } = value as Record<string, unknown>
  if (typeof email !== 'string' || email.length > 254 || !/^[^\s@]+@[^\s@]+$/.test(email)) return false
  if (typeof sentAt !== 'number' || !Number.isFinite(sentAt)) return false
  const age = Date.now() - sentAt
  return age >= 0 && age < validFor
}
