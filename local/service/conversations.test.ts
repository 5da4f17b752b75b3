/*
 * Runs a real local service for each test and speaks to it over HTTP, as clients do. `signIn`
 * starts the service, signs a user in and returns callers for its addresses; tests post a message,
 * wait with `joinRun` until the run's stream ends, then compare the history, runs or jobs with
 * what they expect. Waiting matters, since a message is accepted before its answer is complete.
 * The services started are kept in one list, which is emptied and closed after each test.
 */
import { randomUUID } from 'node:crypto'
import { Client } from '@langchain/langgraph-sdk'
import { afterEach, expect, test } from 'vitest'
import type { Attachment } from '#common/records/attachment.ts'
import type { ChatMessage, ChatPage } from '#common/records/chat-message.ts'
import type { TriggerRoute } from '#common/records/connected-apps.ts'
import type { AcceptedChat, ActivityThread, Run } from '#common/records/run.ts'
import type { ThreadEvent } from '#common/records/thread-event.ts'
import type { SearchHit } from './application-api/search.ts'
import type { ServiceOptions } from './contract.ts'
import type { RunEvent } from './runtime/work.ts'
import { type LocalService, startLocalService } from './service.ts'

const running: LocalService[] = []
// `splice(0)` empties the list as it hands the services over, so the next test doesn't close them
// a second time.
afterEach(() => Promise.all(running.splice(0).map((service) => service.close())))

/**
 * The options come last in the spread, so a test can override the free port, the pace of 0 and the
 * silent `print`.
 */
async function signIn(options: ServiceOptions = {}) {
  const service = await startLocalService({ port: 0, botPace: 0, print: () => {}, ...options })
  running.push(service)
  const session = service.signIn('reader@example.com')
  const headers = { Authorization: `Bearer ${session.access_token}`, 'Content-Type': 'application/json' }

  async function ask<Answer>(address: string, method = 'GET', body?: unknown): Promise<Answer> {
    // Bytes go out as they are and a missing body stays missing; anything else becomes JSON. The
    // content type says JSON in each case, even for bytes.
    const raw = body instanceof Uint8Array ? body : body === undefined ? undefined : JSON.stringify(body)
    const response = await fetch(address, { method, headers, body: raw as BodyInit })
    const answer = await response.json()
    // The status leads the message, so tests can expect a refusal by its number, as in
    // `toThrow('409')`. The body is parsed before this check because the detail is in it.
    if (!response.ok) throw new Error(`${response.status} ${answer.detail}`)
    return answer
  }
  const api = <Answer>(path: string, method?: string, body?: unknown) =>
    ask<Answer>(service.apiUrl + path, method, body)
  const runtime = <Answer>(path: string, method?: string, body?: unknown) =>
    ask<Answer>(service.runtimeUrl + path, method, body)
  // The base chooses between the bots' own runs (`/v2`) and the background activity
  // (`/v2/activity`). Without retries a failed request fails the test at once.
  const client = (base: string) =>
    new Client({
      apiUrl: service.runtimeUrl + base,
      apiKey: null,
      defaultHeaders: headers,
      callerOptions: { maxRetries: 0 },
    })
  const [bot] = await api<{ id: string }[]>('/bots')
  if (!bot) throw new Error('The account has no bot.')
  return { service, api, runtime, ask, client, bot: bot.id }
}

type Joined = { id?: string; event: string; data: RunEvent }

/**
 * Collects events until the stream ends, so awaiting it also waits for the run. The default `0-0`
 * lies before the first event and replays everything; the id of an event resumes after that one.
 */
async function joinRun(client: Client, { thread_id, native_run_id }: AcceptedChat, lastEventId = '0-0') {
  const events: Joined[] = []
  const options = { streamMode: ['custom' as const], cancelOnDisconnect: false, lastEventId }
  for await (const event of client.runs.joinStream(thread_id, native_run_id, options)) {
    events.push(event as unknown as Joined)
  }
  return events
}

test('a message sent again is the same message, and its answer reaches the history', async () => {
  const { api, runtime, client, bot, service } = await signIn()
  const announced: ThreadEvent[] = []
  service.world.onAnnounce((event) => announced.push(event))
  const body = { content: 'What should I prepare for my meetings tomorrow?', request_id: randomUUID() }
  const submission = `/v2/bots/${bot}/submissions/${body.request_id}`

  // Asked before anything is sent, to show that the same address changes its answer once the
  // message is accepted.
  expect(await runtime(submission)).toEqual({ accepted: false })
  // Both requests are under way at once with the same `request_id`, so neither can count on the
  // other being finished.
  const [first, second] = await Promise.all([
    runtime<AcceptedChat>(`/v2/bots/${bot}/messages`, 'POST', body),
    runtime<AcceptedChat>(`/v2/bots/${bot}/messages`, 'POST', body),
  ])
  expect(second).toEqual(first)
  expect(await runtime(submission)).toEqual(first)

  await joinRun(client('/v2'), first)
  const { messages } = await api<ChatPage>(`/bots/${bot}/messages?page=true`)
  expect(messages.map(({ role, request_id }) => [role, request_id])).toEqual([
    ['user', body.request_id],
    ['assistant', undefined],
  ])
  // One announcement for each message, in the order of the history: the repeated request must not
  // announce the user's message again.
  expect(
    announced.filter(({ event_type }) => event_type === 'messages').map(({ entity_id }) => entity_id),
  ).toEqual(messages.map(({ id }) => id))
  expect(await runtime<Run[]>(`/v2/bots/${bot}/runs`)).toMatchObject([
    { id: first.run_id, status: 'completed' },
  ])
})

test('the run API’s own client replays a run from its first event and goes on where it left off', async () => {
  const { runtime, client, bot } = await signIn()
  const message = { content: 'Prepare my week', request_id: randomUUID() }
  const accepted = await runtime<AcceptedChat>(`/v2/bots/${bot}/messages`, 'POST', message)

  const events = await joinRun(client('/v2'), accepted)
  expect(
    events.every(
      ({ event, data }) => event === 'custom' && data.bot_id === bot && data.run_id === accepted.run_id,
    ),
  ).toBe(true)
  // Sets compare which types occur, however often and in whatever order.
  expect(new Set(events.map(({ data }) => data.type))).toEqual(new Set(['tool_call', 'typing', 'message']))
  const texts = events.flatMap(({ data }) => (data.type === 'message' ? [data.message] : []))
  expect(texts.length).toBeGreaterThan(10)
  // The answer grows under a single id: each event carries the message so far, and only the
  // finished one lacks `streaming`.
  expect(new Set(texts.map(({ id }) => id)).size).toBe(1)
  expect(texts.at(0)?.data.streaming).toBe(true)
  expect(texts.at(-1)?.data.streaming).toBeUndefined()

  expect(await joinRun(client('/v2'), accepted)).toEqual(events)
  // `events[4]` is the fifth event, so the stream has to go on with the sixth, which is where
  // `slice(5)` begins.
  expect(await joinRun(client('/v2'), accepted, events[4]?.id)).toEqual(events.slice(5))
})

test('a worker reports what it does in the background, then what came of it', async () => {
  const { api, runtime, client, bot } = await signIn()
  const message = { content: 'Research our competitors', request_id: randomUUID() }
  const accepted = await runtime<AcceptedChat>(`/v2/bots/${bot}/messages`, 'POST', message)
  await joinRun(client('/v2'), accepted)

  const runs = await runtime<Run[]>(`/v2/bots/${bot}/runs`)
  const worker = runs.find(({ session_kind }) => session_kind === 'worker')
  // The worker's run is joined on the thread of the accepted message, with its own run id in place
  // of the main one.
  const events = await joinRun(client('/v2/activity'), {
    ...accepted,
    native_run_id: worker?.agent_run_id ?? '',
  })
  // Events of other types turn into `false` here, which `toContain` passes over.
  expect(events.map(({ data }) => data.type === 'worker_activity' && data.activity)).toContain(
    'Searching the web',
  )
  const { messages } = await api<ChatPage>(`/bots/${bot}/messages?page=true`)
  expect(messages.at(-1)?.content).toContain('Here’s what I found on **Research our competitors**')
})

test('bots answer in the form that fits what the user wrote', async () => {
  const { api, runtime, client, bot } = await signIn()
  const kinds: Record<string, string[]> = {}
  // How many messages the history held after the previous round. It is right only because the
  // rounds run one after another.
  let seen = 0
  for (const content of [
    'Book a train to Hamburg',
    'Draft a plan',
    'Remind me every Friday',
    'Log in to the website',
    'Thanks!',
  ]) {
    const body = { content, request_id: randomUUID() }
    await joinRun(client('/v2'), await runtime<AcceptedChat>(`/v2/bots/${bot}/messages`, 'POST', body))
    const { messages } = await api<ChatPage>(`/bots/${bot}/messages?page=true`)
    // The extra 1 skips the user's own message. In the first round `seen` is 0 and the history is
    // a user message and a question, so `slice(1)` leaves the question; `seen` becomes 2 and the
    // next round reads from index 3.
    kinds[content] = messages.slice(seen + 1).map(({ kind }) => kind)
    seen = messages.length
    // Thanks get a reaction and no reply, so the last message is still the user's own.
    if (content === 'Thanks!') expect(messages.at(-1)?.data.bot_reaction).toEqual({ emoji: '❤️' })
  }
  expect(kinds).toEqual({
    'Book a train to Hamburg': ['question'],
    'Draft a plan': ['text', 'file'],
    'Remind me every Friday': ['job', 'text'],
    'Log in to the website': ['browser_handoff'],
    'Thanks!': [],
  })
  expect(await api(`/bots/${bot}/jobs`)).toMatchObject([
    { title: 'Remind me every Friday', schedule_label: 'Fridays at 9:00 AM' },
  ])
})

test('at most three bots are busy at once, and the next one starts when one of them stops', async () => {
  // Held bots never finish their step by themselves, so those that started stay busy while the
  // test looks.
  const { api, runtime, client } = await signIn({ holdBots: true })
  // The test picks the ids itself, so it knows which bots were asked first and can compare by
  // order.
  const bots = Array.from({ length: 4 }, () => randomUUID())
  const threads: string[] = []
  for (const id of bots) {
    await api('/bots', 'POST', { id, name: 'Helper', assignment: '' })
    const message = { content: 'Hello', request_id: randomUUID() }
    threads.push((await runtime<AcceptedChat>(`/v2/bots/${id}/messages`, 'POST', message)).thread_id)
  }
  const busyBots = async () =>
    (await runtime<ActivityThread[]>('/v2/activity/threads')).map(({ bot_id }) => bot_id)
  // The fourth bot has accepted its message too, but has to wait for a place.
  expect(await busyBots()).toEqual(bots.slice(0, 3))

  const seen: string[] = []
  for await (const { event, data } of client('/v2/activity').threads.joinStream(threads[0] ?? '')) {
    const state = data as unknown as ActivityThread
    seen.push(`${event} ${state.status} ${state.executions?.map(({ role }) => role)}`)
    if (state.status === 'idle') break
    // Deleting the bot from within the loop makes its thread idle, and that is the next state to
    // arrive. The `break` above then leaves the stream.
    await api(`/bots/${bots[0]}`, 'DELETE')
  }
  // An idle thread has an empty list of executions, which prints as nothing: hence the space at
  // the end.
  expect(seen).toEqual(['values busy main', 'values idle '])
  expect(await busyBots()).toEqual(bots.slice(1))
})

test('histories are read in pages, and only when they changed', async () => {
  const { api, service } = await signIn({ account: 'lively' })
  const [account] = service.world.accounts.values()
  // More than 300 messages make at least seven pages of 50, so the loop below has to follow
  // `before` several times.
  const [bot, all] = [...(account?.messages ?? [])].find(([, messages]) => messages.length > 300) ?? []
  if (!bot || !all) throw new Error('No conversation is long enough.')

  const read: ChatMessage[] = []
  // The first round asks for the newest page. Each later one asks for what came before the oldest
  // message read so far, and `unshift` puts it in front, so `read` stays in order.
  for (let before = '', more = true; more; before = `&before=${read[0]?.id}`) {
    const page = await api<ChatPage>(`/bots/${bot}/messages?page=true&limit=50${before}`)
    read.unshift(...page.messages)
    more = page.has_more
  }
  expect(read).toEqual(all)
  expect(read.map(({ created_at }) => created_at)).toEqual(read.map(({ created_at }) => created_at).sort())
  // With more than 300 messages, index 120 lies well outside the newest 50, so only `around` can
  // have brought it.
  const middle = all[120]
  expect(await api<ChatMessage[]>(`/bots/${bot}/messages?around=${middle?.id}`)).toContainEqual(middle)

  type Envelope = { _history: 1; revision: string; unchanged?: true; data?: ChatPage }
  const newest = `/bots/${bot}/messages?page=true&limit=50&conditional=true`
  const { revision, data } = await api<Envelope>(newest)
  expect(data?.messages).toEqual(all.slice(-50))
  // A revision that still holds is answered without `data`, which spares sending the page again.
  expect(await api(`${newest}&revision=${revision}`)).toEqual({ _history: 1, revision, unchanged: true })
  // A reaction adds no message but changes one, and that has to be enough to make the old revision
  // outdated.
  await api(`/bots/${bot}/messages/${all.at(-1)?.id}/reaction`, 'PATCH', {
    emoji: '👍',
    request_id: randomUUID(),
  })
  const changed = await api<Envelope>(`${newest}&revision=${revision}`)
  expect(changed.data?.messages.at(-1)?.data.reaction).toBe('👍')
})

test('a file arrives as a preview first, then whole, and is served back and edited', async () => {
  // The preview goes to the runtime and the whole file to the upload address, under the same path
  // and id. That id is what ties the two together.
  const { api, runtime, ask, service, bot } = await signIn()
  const bytes = new TextEncoder().encode('# Plan')
  const id = randomUUID()
  const path = `/v2/bots/${bot}/attachments/${id}`
  // The name holds an encoded slash, `a/b.md`, which must not disturb the folders: the bot's id is
  // still the fifth part of the workspace path.
  const query = `?name=a%2Fb.md&size=${bytes.length}&mime=text%2Fmarkdown`

  const preview = await runtime<Attachment>(`${path}/preview${query}`, 'POST', new Uint8Array([1, 2]))
  expect(preview).toMatchObject({ upload_status: 'pending', vision_ready: true, client_prepared: true })
  expect(preview.workspace?.split('/')[4]).toBe(bot)
  await runtime(`/v2/bots/${bot}/messages`, 'POST', {
    content: '',
    request_id: randomUUID(),
    attachments: [preview],
  })

  const whole = await ask<Attachment>(`${service.uploadUrl}${path}${query}`, 'POST', bytes)
  expect(whole.upload_status).toBe('ready')
  const { messages } = await api<ChatPage>(`/bots/${bot}/messages?page=true`)
  // The message was sent with the pending preview, so the finished upload must have replaced the
  // attachment inside it.
  expect(messages[0]?.data.attachments).toEqual([whole])

  const edit = { path: whole.path, content: '# New plan', expected_content: '# Plan' }
  await api('/files/content', 'PATCH', edit)
  // The same edit fails the second time because the file now holds `# New plan`, no longer the `#
  // Plan` that it expects.
  await expect(api('/files/content', 'PATCH', edit)).rejects.toThrow('409')
  const { url } = await api<{ url: string }>(
    `/files/download?preview=true&path=${encodeURIComponent(whole.path)}`,
  )
  expect(await (await fetch(url)).text()).toBe('# New plan')
  // The address works without the sign-in headers, but only as it was handed out: with `download`
  // changed it is refused.
  expect((await fetch(url.replace('download=false', 'download=true'))).status).toBe(403)
})

test('search finds every word, whatever its case and accents, in all that the account holds', async () => {
  const { api } = await signIn({ account: 'lively' })
  // Only the kinds of the hits are compared, so their number and order don't matter.
  const kinds = async (query: string) =>
    new Set((await api<SearchHit[]>(`/search?q=${encodeURIComponent(query)}`)).map(({ kind }) => kind))
  expect(await kinds('gift cards')).toEqual(new Set(['conversation', 'notes', 'transcript', 'action']))
  expect(await kinds('NEWSLÉTTER draft')).toContain('file')
  // `gift` alone has hits, as the first search shows, so an empty result means that one missing
  // word rules a hit out.
  expect(await kinds('gift zebra')).toEqual(new Set())
})

test('a new e-mail wakes the bots that are to hear of it, unless its account refuses to tell', async () => {
  const { service, api } = await signIn({ account: 'lively' })
  const [mail] = (await api<{ items: { id: string }[] }>('/accounts')).items
  const [trigger] = await api<TriggerRoute[]>('/triggers')
  const [felix] = trigger?.recipients ?? []
  if (!mail || !felix) throw new Error('Nobody hears of new e-mails.')
  // Posts a form to the web app's address, as something that happens outside the account's own
  // requests. Fields in `what` are added to the connection's id.
  const happen = (what: object) =>
    fetch(`${service.webAppUrl}/happenings`, {
      method: 'POST',
      body: new URLSearchParams({ connection: mail.id, ...what }),
    })
  const change = (enabled: boolean) =>
    api(`/bots/${felix.bot_id}/inbound`, 'PATCH', {
      service: 'gmail',
      connected_account_id: mail.id,
      enabled,
    })
  const newest = async () =>
    (await api<ChatPage>(`/bots/${felix.bot_id}/messages?page=true`)).messages.at(-1)?.content

  await happen({ service: 'gmail' })
  // Polled, because the bot writes its message after the happening itself has been answered.
  await expect.poll(newest).toContain('beside the e-mail')

  // The refusal has to be in place before the bot is switched off and on: both then meet an
  // account that won't cooperate. Off leaves no recipients but a `cleanup_bot_id`, on ends as
  // `failed`.
  await happen({ refuses: 'true' })
  await change(false)
  expect(await api('/triggers')).toMatchObject([{ recipients: [], cleanup_bot_id: felix.bot_id }])
  await change(true)
  await expect.poll(() => api('/triggers')).toMatchObject([{ status: 'failed', error: expect.any(String) }])
  expect(await api(`/bots/${felix.bot_id}/jobs`)).toMatchObject([{ triggers: [{ status: 'failed' }] }])
  // Removing the account fails for the same reason, and the trigger stays listed, marked as
  // `removing_account`.
  await expect(api(`/accounts/${mail.id}`, 'DELETE')).rejects.toThrow('502')
  expect(await api('/triggers')).toMatchObject([{ removing_account: true }])
})
