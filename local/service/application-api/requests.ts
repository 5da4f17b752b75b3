import type { Context } from 'hono'
import { HTTPException } from 'hono/http-exception'
import type { ContentfulStatusCode } from 'hono/utils/http-status'
import { isUuid } from '../stored-files.ts'
import type { Account } from '../world.ts'

/** Routes behind the sign-in know whose request they answer. */
export type SignedIn = { Variables: { account: Account } }

/** Ends a request with `{detail}`, the text that clients show. */
export function refuse(status: ContentfulStatusCode, detail: string): never {
  throw new HTTPException(status, { message: detail })
}

export async function readBody(request: Context): Promise<Record<string, unknown>> {
  const body: unknown = await request.req.json().catch(() => undefined)
  if (typeof body !== 'object' || body === null || Array.isArray(body))
    refuse(422, 'The request needs a JSON object.')
  return body as Record<string, unknown>
}

export function requireId(value: unknown, name: string): string {
  return isUuid(value) ? value : refuse(422, `${name} must be a UUID.`)
}

export function requireText(value: unknown, name: string, most: number): string {
  const text = typeof value === 'string' ? value.trim() : ''
  if (!text) refuse(422, `${name} must not be empty.`)
  return text.length <= most ? text : refuse(422, `${name} may have at most ${most} characters.`)
}

export function requireBot(account: Account, id: string | undefined) {
  return account.bots.find((bot) => bot.id === id) ?? refuse(404, 'Bot not found')
}

/** A plain answer of the account, made by `fallback` when it is first asked for and kept from then on. */
export function documentOf<T>(account: Account, path: string, fallback: () => T): T {
  if (!account.documents.has(path)) account.documents.set(path, fallback())
  return account.documents.get(path) as T
}

/** Lists are read a hundred rows at a time. */
export function pageOf<T>(rows: T[], request: Context, size = 100) {
  const offset = Number(request.req.query('offset') ?? 0)
  return Number.isInteger(offset) && offset >= 0
    ? rows.slice(offset, offset + size)
    : refuse(422, 'offset must be a whole number.')
}

/** An edit that names the text it replaces must not overwrite what someone else wrote meanwhile. */
export function refuseStaleEdit(stored: Record<string, unknown>, expected: unknown) {
  if (typeof expected !== 'object' || expected === null) return
  for (const [name, value] of Object.entries(expected)) {
    if ((stored[name] ?? '') !== (value ?? ''))
      refuse(409, 'This was changed elsewhere. Reload to see the newest version.')
  }
}
