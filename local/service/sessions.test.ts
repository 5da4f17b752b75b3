/*
 * Checks access and refresh tokens against a clock that the tests move by hand, so expiry and
 * grace need no real waiting.
 */
import { expect, test } from 'vitest'
import { createSessions } from './sessions.ts'
import { createWorld } from './world.ts'

function start() {
  const world = createWorld()
  // A whole number of seconds, so rounding down in `hand` loses nothing and the token ends exactly
  // 60 seconds later.
  let time = 1_700_000_000_000
  const sessions = createSessions({ world, now: () => time, accessTokenSeconds: 60 })
  const session = sessions.start(world.accountOf('anna@example.com'))
  return { world, sessions, session, pass: (seconds: number) => (time += seconds * 1000) }
}

test('an access token is read until it expires, and only as it was signed', () => {
  const { world, sessions, session, pass } = start()
  const [header, claims, signature] = session.access_token.split('.')
  // Ben's id under the signature made for Anna's claims.
  const other = { ...JSON.parse(atob(claims ?? '')), sub: world.accountOf('ben@example.com').user.id }
  const forged = [header, Buffer.from(JSON.stringify(other)).toString('base64url'), signature].join('.')

  expect(sessions.read(session.access_token)?.account.user.email).toBe('anna@example.com')
  for (const token of [forged, '', 'a.b.c', `${header}.${claims}.`])
    expect(sessions.read(token)).toBeUndefined()
  // Expiry includes the last moment: at exactly 60 seconds the token is dead.
  pass(60)
  expect(sessions.read(session.access_token)).toBeUndefined()
})

test('a refresh token is replaced with every use; a stale one ends the session after the grace', () => {
  const { sessions, session, pass } = start()
  const second = sessions.refresh(session.refresh_token)
  expect(second?.refresh_token).not.toBe(session.refresh_token)
  pass(3600)
  // The answer was lost in a long outage: the client has only the token before the newest.
  expect(sessions.refresh(session.refresh_token)?.refresh_token).toBe(second?.refresh_token)

  const third = sessions.refresh(second?.refresh_token)
  // The first token is now two places behind the newest and was used 3611 seconds ago, past the
  // grace of 10.
  pass(11)
  expect(sessions.refresh(session.refresh_token)).toBeUndefined()
  // The stale token deleted the whole session, so even its newest token fails.
  expect(sessions.refresh(third?.refresh_token)).toBeUndefined()
})
