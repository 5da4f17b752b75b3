/*
 * Runs the whole local service and checks it from outside, mostly through the Supabase client:
 * sign-in by code, the lock after wrong codes, and live rows per user. Each test starts a service
 * of its own, whose state is in memory, so users and codes don't carry over. Started services are
 * collected in a shared list that the hook after each test closes.
 */
import { createClient } from '@supabase/supabase-js'
import { afterEach, expect, test, vi } from 'vitest'
import type { ThreadEvent } from '#common/records/thread-event.ts'
import type { ServiceOptions } from './contract.ts'
import { type LocalService, startLocalService } from './service.ts'

const running: LocalService[] = []
afterEach(async () => {
  // `splice(0)` empties the list while handing over its entries, so the next hook doesn't close
  // the same services again.
  await Promise.all(running.splice(0).map((service) => service.close()))
})

async function start(options: ServiceOptions = {}) {
  const print = vi.fn<(line: string) => void>()
  // Port 0 lets tests run beside each other and beside a service on the default ports. `options`
  // come last and can override it.
  const service = await startLocalService({ port: 0, print, ...options })
  running.push(service)
  // Each call makes a separate client without a stored session, like another device.
  const client = () =>
    createClient(service.supabaseUrl, service.supabaseAnonKey, {
      auth: { persistSession: false, autoRefreshToken: false },
    })
  return { service, print, client }
}

test('a person signs in with the printed code, changes their name and signs out', async () => {
  const { print, client } = await start()
  const { auth } = client()
  const email = 'anna@example.com'
  expect((await auth.signInWithOtp({ email })).error).toBeNull()
  // Takes the six digits at the end of the newest printed line. Without a match the token is
  // empty, and the sign-in below fails.
  const token = /\d{6}$/.exec(print.mock.lastCall?.[0] ?? '')?.[0] ?? ''

  // The wrong code must differ from the real one, so `1` is sent in the rare case that the real
  // one is `000000`.
  const wrong = await auth.verifyOtp({ email, token: token === '000000' ? '1' : '000000', type: 'email' })
  expect(wrong.error?.status).toBe(403)
  const { data } = await auth.verifyOtp({ email, token, type: 'email' })
  expect(data.session?.user.email).toBe(email)
  // A code works once: the same one is refused after it has signed somebody in.
  expect((await auth.verifyOtp({ email, token, type: 'email' })).error?.status).toBe(403)

  await auth.updateUser({ data: { display_name: 'Anna' } })
  expect((await auth.getUser()).data.user?.user_metadata).toEqual({ display_name: 'Anna' })

  const { data: renewed } = await auth.refreshSession()
  expect(renewed.session?.refresh_token).not.toBe(data.session?.refresh_token)
  expect(renewed.user?.user_metadata).toEqual({ display_name: 'Anna' })

  expect((await auth.signOut({ scope: 'local' })).error).toBeNull()
  // The token is well within its lifetime, so the error comes from the ended session, not from
  // expiry.
  const late = await client().auth.getUser(renewed.session?.access_token)
  expect(late.error?.name).toBe('AuthSessionMissingError')
})

test('after five wrong codes no other one helps for a while', async () => {
  const { service, client } = await start()
  const { auth } = client()
  const email = 'anna@example.com'
  const verify = async (token = '') => (await auth.verifyOtp({ email, token, type: 'email' })).error?.status
  await auth.signInWithOtp({ email })
  for (let attempt = 0; attempt < 5; attempt += 1) expect(await verify('wrong')).toBe(403)
  // Even the right code is refused now, and with 429, which tells the lock apart from a wrong
  // code's 403.
  expect(await verify(service.codeFor(email))).toBe(429)
  // Asking for a new code must not lift the lock, or guessing could go on with each e-mail.
  await auth.signInWithOtp({ email })
  expect(await verify(service.codeFor(email))).toBe(429)
})

test('the live feed brings each user their own rows', async () => {
  const { service } = await start()
  const follow = async (email: string) => {
    const client = createClient(service.supabaseUrl, service.supabaseAnonKey)
    const { data } = await client.auth.setSession(service.signIn(email))
    const user = data.user?.id ?? ''
    const rows: ThreadEvent[] = []
    const filter = `user_id=eq.${user}`
    // Holds the test until the channel is joined, because a row announced earlier could be missed.
    // Any other first status fails the test.
    await new Promise<void>((joined, failed) => {
      client
        .channel(`thread-events-${user}`)
        .on<ThreadEvent>(
          'postgres_changes',
          { event: 'INSERT', schema: 'public', table: 'thread_events', filter },
          ({ new: row }) => rows.push(row),
        )
        .subscribe((status, error) => (status === 'SUBSCRIBED' ? joined() : failed(error ?? status)))
    })
    return { user, rows, leave: () => client.removeAllChannels() }
  }
  const anna = await follow('anna@example.com')
  const ben = await follow('ben@example.com')

  const forAnna = service.world.announce(anna.user, { type: 'bots', entity: 'bot-1' })
  const forBen = service.world.announce(ben.user, { type: 'jobs', entity: 'job-1', operation: 'DELETE' })
  // Rows arrive over a socket some time later, hence the polling. Comparing both full lists also
  // shows that neither user got the other's row.
  await expect.poll(() => [anna.rows, ben.rows]).toEqual([[forAnna], [forBen]])
  await Promise.all([anna.leave(), ben.leave()])
})
