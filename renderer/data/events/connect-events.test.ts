import type { Session } from '@supabase/auth-js'
import { RealtimeChannel } from '@supabase/realtime-js'
import { expect, it, onTestFinished, vi } from 'vitest'
import type { ThreadEvent } from '#common/records/thread-event.ts'
import { startService } from '#renderer/service.test-support.ts'
import { createBackend } from '../client/create-backend.ts'
import { connectEvents } from './connect-events.ts'
import { watchEvents } from './event-bus.ts'

async function connect() {
  const service = await startService({ account: 'empty' })
  const client = createBackend(service.supabaseUrl, service.supabaseAnonKey, {
    global: { fetch: (input, init) => fetch(input, init) },
  })
  const { data } = await client.auth.setSession(await service.signIn('ada@example.com'))
  const session = data.session as Session
  const listening = vi.spyOn(RealtimeChannel.prototype, 'on')
  const heard: (ThreadEvent | null)[] = []
  onTestFinished(watchEvents((event) => heard.push(event)))
  const disconnect = connectEvents(client, session)
  onTestFinished(disconnect)
  // The channel joined.
  await expect.poll(() => heard).toEqual([null])
  const rowArrives = listening.mock.lastCall?.[2] as (change: { new: Partial<ThreadEvent> }) => void
  listening.mockRestore()
  heard.length = 0
  return { service, client, session, heard, disconnect, rowArrives }
}

it('hears of changes, and has everything read again after an interruption', async () => {
  const { service, heard } = await connect()
  const change = await service.announce('ada@example.com', { type: 'meetings', entity: 'standup' })
  await service.announce('ben@example.com', { type: 'meetings', entity: 'secret' })
  await expect.poll(() => heard).toEqual([change])

  await service.disconnect()
  await expect.poll(() => heard).toEqual([change, null])
  const next = await service.announce('ada@example.com', { type: 'meetings', entity: 'retro' })
  await expect.poll(() => heard).toEqual([change, null, next])
})

it('drops repeated rows, rows of others and rows after the end', async () => {
  const { session, heard, disconnect, rowArrives } = await connect()
  const user_id = session.user.id
  const arrive = (row: Partial<ThreadEvent>) => rowArrives({ new: { user_id, ...row } })
  const ids = () => heard.splice(0).map((event) => event?.id)

  for (const row of [{ id: 'a' }, { id: 'a' }, {}, { id: 'b', user_id: 'ben' }, { id: 'c' }]) arrive(row)
  expect(ids()).toEqual(['a', 'c'])

  for (let count = 0; count < 2047; count += 1) arrive({ id: `later-${count}` })
  heard.length = 0
  for (const id of ['c', 'a']) arrive({ id })
  expect(ids()).toEqual(['a'])

  disconnect()
  arrive({ id: 'd' })
  expect(ids()).toEqual([])
})

it('recovers once when the page comes back, and connects again if it must', async () => {
  const { service, client, heard, disconnect } = await connect()
  const realtime = await client.realtime()
  const isCut = expect.poll(() => realtime.isConnected()).toBe(false)
  // It would connect again by itself, on a busy computer before the service says that it is cut.
  await Promise.all([isCut.then(() => realtime.disconnect()), service.disconnect()])
  for (const trigger of ['focus', 'online', 'focus']) dispatchEvent(new Event(trigger))
  document.dispatchEvent(new Event('visibilitychange'))
  await expect.poll(() => realtime.isConnected()).toBe(true)
  // One for the recovery, one for the channel that joined again.
  await expect.poll(() => heard).toEqual([null, null])

  dispatchEvent(new Event('focus'))
  disconnect()
  await new Promise((resolve) => setTimeout(resolve, 150))
  expect(heard).toHaveLength(2)
})

it('goes on trying while the code of the feed can’t be fetched', async () => {
  const { client, session, heard, disconnect } = await connect()
  disconnect()
  vi.spyOn(client, 'realtime').mockRejectedValueOnce(new TypeError('Failed to fetch'))
  onTestFinished(connectEvents(client, session))
  await expect.poll(() => heard).toEqual([null])
})

it('joins also while the connection that nobody has used since a sign-out is being closed', async () => {
  const { client, session, heard, disconnect } = await connect()
  const realtime = await client.realtime()
  disconnect()
  await expect.poll(() => realtime.getChannels()).toEqual([])
  const closing = Promise.withResolvers<void>()
  const { close } = WebSocket.prototype
  vi.spyOn(WebSocket.prototype, 'close').mockImplementationOnce(function (this: WebSocket) {
    close.call(this)
    closing.resolve()
  })
  void realtime.disconnect()
  await closing.promise
  onTestFinished(connectEvents(client, session))
  await expect.poll(() => heard).toEqual([null])
})
