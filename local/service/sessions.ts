import { createHmac, randomBytes, randomUUID, timingSafeEqual } from 'node:crypto'
import type { SessionTokens } from './contract.ts'
import type { Account, World } from './world.ts'

/** How long a used refresh token still works, for clients that never saw the answer or asked twice at once. */
const reuseGrace = 10_000

type Session = { id: string; user: string; refreshTokens: { token: string; usedAt?: number }[] }

type Claims = { sub: string; session_id: string; exp: number }

/** Signed-in devices: short-lived access tokens, and refresh tokens that are replaced with every use. */
export function createSessions({
  world,
  now,
  accessTokenSeconds = 3600,
}: {
  world: Pick<World, 'accounts'>
  now: () => number
  accessTokenSeconds?: number
}) {
  const sessions = new Map<string, Session>()
  const key = randomBytes(32)
  const encode = (value: object) => Buffer.from(JSON.stringify(value)).toString('base64url')
  const sign = (text: string) => createHmac('sha256', key).update(text).digest()

  function hand(session: Session, { user }: Account): SessionTokens {
    const issued = Math.floor(now() / 1000)
    const claims = {
      sub: user.id,
      email: user.email,
      aud: 'authenticated',
      role: 'authenticated',
      session_id: session.id,
      iat: issued,
      exp: issued + accessTokenSeconds,
    }
    const content = `${encode({ alg: 'HS256', typ: 'JWT' })}.${encode(claims)}`
    return {
      access_token: `${content}.${sign(content).toString('base64url')}`,
      refresh_token: session.refreshTokens.at(-1)?.token ?? '',
      token_type: 'bearer',
      expires_in: accessTokenSeconds,
      expires_at: claims.exp,
      user: describeUser(user),
    }
  }

  function start(account: Account) {
    const session = { id: randomUUID(), user: account.user.id, refreshTokens: [{ token: newToken() }] }
    sessions.set(session.id, session)
    return hand(session, account)
  }

  function refresh(token: unknown) {
    for (const session of sessions.values()) {
      const position = session.refreshTokens.findIndex((known) => known.token === token)
      const known = session.refreshTokens[position]
      const account = world.accounts.get(session.user)
      if (!known || !account) continue
      if (known.usedAt === undefined) {
        known.usedAt = now()
        session.refreshTokens.push({ token: newToken() })
        return hand(session, account)
      }
      // The one before the newest always works: its client may have lost the answer in an outage of any length.
      const isPrevious = position === session.refreshTokens.length - 2
      if (isPrevious || now() - known.usedAt < reuseGrace) return hand(session, account)
      // Two clients hold tokens of one session: one of them stole it.
      sessions.delete(session.id)
    }
    return undefined
  }

  /** Reads a token that this service signed and that hasn't expired. */
  function read(accessToken: string) {
    const end = accessToken.lastIndexOf('.')
    const signature = Buffer.from(accessToken.slice(end + 1), 'base64url')
    const expected = sign(accessToken.slice(0, Math.max(0, end)))
    if (signature.length !== expected.length || !timingSafeEqual(signature, expected)) return undefined
    const claims: Claims = JSON.parse(Buffer.from(accessToken.split('.')[1] ?? '', 'base64url').toString())
    const account = world.accounts.get(claims.sub)
    if (!account || claims.exp * 1000 <= now()) return undefined
    return { account, session: claims.session_id, isOpen: sessions.has(claims.session_id) }
  }

  function end(session: string) {
    sessions.delete(session)
  }

  function endAll(user: string) {
    for (const session of sessions.values()) if (session.user === user) sessions.delete(session.id)
  }

  return { start, refresh, read, end, endAll }
}

export type Sessions = ReturnType<typeof createSessions>

export function describeUser(user: Account['user']): SessionTokens['user'] {
  return { ...user, aud: 'authenticated', role: 'authenticated', app_metadata: { provider: 'email' } }
}

const newToken = () => randomBytes(12).toString('base64url')

export function bearerToken(headers: Headers) {
  return /^Bearer (.+)$/i.exec(headers.get('authorization') ?? '')?.[1] ?? ''
}
