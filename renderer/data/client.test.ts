import { expect, test } from 'vitest'
import type { Bot } from '#common/records/bot.ts'
import type { ChatPage } from '#common/records/chat-message.ts'
import { requestPath } from '#common/request-path.ts'
import { startService } from '#renderer/service.test-support.ts'
import { createBackend } from './client/create-backend.ts'
import { createClient } from './client/create-client.ts'

test('signs in at the service, reads a conversation twice and keeps it when nothing changed', async () => {
  const service = await startService({ account: 'lively' })
  const client = createClient({
    apiUrl: service.apiUrl,
    desktop: undefined,
    fetch: (input, init) => fetch(input, init),
    createBackend,
  })
  expect(await client.initialize()).toBeNull()
  await expect(client.requestApi('/bots')).rejects.toMatchObject({ status: 401 })

  await client.supabase().auth.setSession(await service.signIn('ada@example.com'))
  const [bot] = await client.requestApi<Bot[]>('/bots')
  const path = `${requestPath('bots', bot?.id ?? '', 'messages')}?page=true&limit=50`
  const page = await client.requestApi<ChatPage>(path)
  expect(page.messages.length).toBeGreaterThan(0)
  expect(await client.requestApi(path)).toEqual(page)
  const last = (await service.requests()).at(-1)
  expect(last?.path).toContain('&conditional=true&revision=')

  await service.next('GET /bots', { status: 429, body: { detail: 'Slow down' } })
  await expect(client.requestApi('/bots')).rejects.toMatchObject({ message: 'Slow down', status: 429 })
  const owner = (await client.initialize())?.user.id ?? ''
  const runs = client.chatTransport(owner)
  expect((await runs?.fetch(`${runs.base}${requestPath('v2', 'bots', bot?.id ?? '', 'runs')}`))?.status).toBe(
    200,
  )
})
