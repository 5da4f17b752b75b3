/*
 * Tries the test service from a page: a real client takes over a session, then one answer is
 * spoiled and the next is left as it is.
 */
import { createClient } from '@supabase/supabase-js'
import { expect, test } from 'vitest'
import { startService } from './service.test-support.ts'

test('a page starts a service of its own, signs in and steers its answers', async () => {
  const service = await startService()
  const { auth } = createClient(service.supabaseUrl, service.supabaseAnonKey)
  const { data } = await auth.setSession(await service.signIn('anna@example.com'))
  expect(data.user?.email).toBe('anna@example.com')

  // Without a number of times only one answer is spoiled, so the second request below gets the
  // real configuration.
  await service.next('GET /config', { status: 503 })
  expect((await fetch(`${service.apiUrl}/config`)).status).toBe(503)
  const answer = await fetch(`${service.apiUrl}/config`)
  expect(await answer.json()).toMatchObject({ runtime_url: service.runtimeUrl })
  expect((await service.requests()).map(({ status }) => status)).toEqual([200, 503, 200])
})
