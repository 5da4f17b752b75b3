/*
 * Starts a whole local service for each test and drives it over HTTP and WebSocket, to check
 * signing in by handoff and what a restart does to open viewers. The signIn helper returns
 * functions bound to the first bot of one account, and view connects to the address found in the
 * embedded page. The tests also reach into service.computers, to see the state behind the requests
 * or to force a restart.
 */
import { randomUUID } from 'node:crypto'
import { once } from 'node:events'
import { afterEach, expect, test } from 'vitest'
import { WebSocket } from 'ws'
import type { ChatPage } from '#common/records/chat-message.ts'
import { type LocalService, startLocalService } from '../service.ts'
import type { RemoteInput } from './browser-computers.ts'

const running: LocalService[] = []
// Emptying the list while closing keeps a service from being closed again after the next test.
afterEach(() => Promise.all(running.splice(0).map((service) => service.close())))

async function signIn() {
  const service = await startLocalService({ port: 0, botPace: 0, print: () => {} })
  running.push(service)
  const { access_token } = service.signIn('reader@example.com')
  const headers = { Authorization: `Bearer ${access_token}`, 'Content-Type': 'application/json' }
  async function ask<Answer>(address: string, method: string, body?: unknown): Promise<Answer> {
    const response = await fetch(address, { method, headers, body: JSON.stringify(body) })
    expect(response.ok).toBe(true)
    return response.json()
  }
  const api = <Answer>(path: string, method = 'GET', body?: unknown) =>
    ask<Answer>(service.apiUrl + path, method, body)
  const post = <Answer = unknown>(path: string) => ask<Answer>(service.browserServiceUrl + path, 'POST')
  const [bot] = await api<{ id: string }[]>('/bots')
  if (!bot) throw new Error('The account has no bot.')
  const newest = async () => (await api<ChatPage>(`/bots/${bot.id}/messages?page=true`)).messages.at(-1)

  /** Opens the live connection that a viewer's page names. */
  async function view({ html }: { html: string }) {
    const address = /"address":"([^"]+)"/.exec(html)?.[1] ?? ''
    const socket = new WebSocket(address)
    // Waiting for the first message means the viewer is connected before anything is sent. If the
    // socket fails first, once rejects, which is how the second test sees the 403.
    await once(socket, 'message')
    return { socket, send: (input: RemoteInput) => socket.send(JSON.stringify(input)) }
  }
  return { service, api, post, bot: bot.id, newest, view }
}

test('a bot asks for help in its browser and goes on once its user has signed in there', async () => {
  const { service, api, post, bot, newest, view } = await signIn()
  const message = { content: 'Log in to the train website', request_id: randomUUID() }
  const { computers, runtimeUrl } = service
  await fetch(`${runtimeUrl}/v2/bots/${bot}/messages`, {
    method: 'POST',
    headers: { Authorization: `Bearer ${service.signIn('reader@example.com').access_token}` },
    body: JSON.stringify(message),
  })
  await expect.poll(async () => (await newest())?.kind).toBe('browser_handoff')

  const embedded = await post<{ html: string; generation: string }>(
    `/bots/${bot}/computer/connect?observe=true&viewer=embed`,
  )
  const { send } = await view(embedded)
  // Sent before anyone has taken control, so it must get lost. If it were kept, the email would
  // read “lostada” below.
  send({ type: 'text', text: 'lost' })
  expect(await post(`/bots/${bot}/computer/connect`)).toEqual({ generation: embedded.generation })
  send({ type: 'text', text: 'ada' })
  await expect.poll(() => computers.look(bot)?.typed).toEqual({ email: 'ada' })
  // Tab (65289) moves the focus from email to password, and Enter (65293) submits. The email typed
  // before then shows up as signedInAs.
  for (const input of [
    { type: 'key', key: 65289 },
    { type: 'text', text: 'secret' },
    { type: 'key', key: 65293 },
  ] as const)
    send(input)
  await expect.poll(() => computers.look(bot)).toMatchObject({ signedInAs: 'ada', isControlled: true })

  // Control has to be given back before the handoff is answered, or carryOnInBrowser would ask for
  // that instead of going on.
  await post(`/computer/disconnect?bot_id=${bot}`)
  // Read while the card is still the newest message; the bot's answer will take that place.
  const handoff = (await newest())?.data.handoff_id
  const answer = (status: string) => api(`/bots/${bot}/browser-handoffs/${handoff}`, 'POST', { status })
  expect(await answer('done')).toEqual({ status: 'done' })
  // The first answer stands: a later skipped gets done back.
  expect(await answer('skipped')).toEqual({ status: 'done' })
  await expect.poll(async () => (await newest())?.content).toContain('I’m signed in as **ada**')
})

test('a computer that starts anew takes nothing from the pages that showed the old one', async () => {
  const { service, post, bot, view } = await signIn()
  const watch = () =>
    post<{ html: string; generation: string }>(`/bots/${bot}/computer/connect?observe=true&viewer=embed`)
  const first = await watch()
  const { socket } = await view(first)
  await post(`/bots/${bot}/computer/connect`)
  service.computers.restart(bot)
  // The close arrives in a later turn of the event loop, so listening right after the synchronous
  // restart doesn't miss it.
  await once(socket, 'close')
  // The old page's address still names the generation before the restart, so it is refused.
  await expect(view(first)).rejects.toThrow('403')
  const second = await watch()
  expect(second.generation).not.toBe(first.generation)
  await view(second)
  // Control taken before the restart is gone, and only the second viewer is counted.
  expect(service.computers.look(bot)).toMatchObject({ isControlled: false, viewers: 1 })
})
