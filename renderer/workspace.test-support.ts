/*
 * Builds parts of the app for tests without any screen. A fake account answers requests from a
 * table and logs each one; bots, app, conversations and meetings are then built on that account,
 * in this order, because each takes what was made before it. Tests steer it by changing the
 * answers or by writing state with the setter, and read it back as one merged record. Ending the
 * account aborts the signal that its requests check.
 */
import { onTestFinished, vi } from 'vitest'
import type { Bot } from '#common/records/bot.ts'
import { createApp, type Surroundings } from './app/app.ts'
import type { Place } from './app/place.ts'
import { type Services as ConversationServices, createConversations } from './conversations/conversations.ts'
import type { ConversationsState } from './conversations/state.ts'
import type { Account } from './data/account.ts'
import { createBots } from './data/bots.ts'
import type { Session } from './data/client.ts'
import type { Api } from './data/create-api.ts'
import { createMeetings, type MeetingsState } from './meetings/meetings.ts'

/**
 * To the compiler this is plain unknown, which swallows the function type. Whether an answer gets
 * called is decided only by the typeof check in the account's api.
 */
type Answer = unknown | ((body: unknown) => unknown)

/** All that the user sees and writes, in one record. */
type Workspace = Place & ConversationsState & { bots: readonly Bot[] }

export function sessionOf(id: string, token = 'token') {
  return {
    access_token: token,
    user: { id, email: `${id}@example.com`, user_metadata: {} },
  } as unknown as Session
}

export function testBot(id: string, fields: Partial<Bot> = {}) {
  // These come before the given fields, so a test overrides just what it is about, even the id and
  // name.
  const usual = { hidden: false, pinned: false, unread: 0, created_at: '2026-01-01', updated_at: '' }
  return { id, name: id, ...usual, ...fields } as Bot
}

/** An account whose service answers what the test lets it: `answers` by "METHOD /path", a function or a value. */
export function startAccount(id: string | null = 'ada') {
  // Looked up anew at each request, so a test may change an answer between two requests.
  const answers: Record<string, Answer> = {
    'GET /account/deletion': { pending: false },
    'GET /meeting-onboarding': { completed: true, step: 'done' },
    'GET /account/provisioning': { status: 'ready' },
    'GET /settings': {},
    'GET /bots': [],
  }
  const requests: string[] = []
  const ending = new AbortController()
  const { signal } = ending
  const end = () => ending.abort(new Error('Account changed'))
  // Needs a running test: vitest ends the account with it, and late answers then reject.
  onTestFinished(end)

  async function api(path: string, method = 'GET', body?: unknown) {
    const request = `${method} ${path}`
    requests.push(request)
    // The key must match exactly, a query string in the path included.
    const answer = answers[request]
    const value = typeof answer === 'function' ? await answer(body) : answer
    // Checked after the answer, so that one still under way when the account ends rejects with
    // "Account changed".
    signal.throwIfAborted()
    // An Error in the table, or returned by an answer's function, makes the request fail.
    if (value instanceof Error) throw value
    // A request without an answer gets an empty list; false and 0 stay as they are.
    return value ?? []
  }

  const account: Account = { id, api: api as Api, signal, session: () => (id ? sessionOf(id) : null) }
  const countOf = (request: string) => requests.filter((one) => one === request).length
  return { account, answers, requests, countOf, end }
}

/** The parts of one account's app without their screens. Nothing follows anything unless the test says so. */
export function startWorkspace({
  user = 'ada',
  phone = false,
  desktop,
  services = {},
  remembered = async () => undefined,
}: {
  user?: string | null
  phone?: boolean
  desktop?: Surroundings['desktop']
  services?: Partial<ConversationServices>
  /** The list of bots that the device has of this user. */
  remembered?: () => Promise<Bot[] | undefined>
} = {}) {
  const started = startAccount(user)
  const writeBotList = vi.fn()
  const bots = createBots(started.account, {
    read: remembered,
    write: writeBotList,
    prepareConversation: async () => {},
  })
  const told = { showError: vi.fn(), showSuccess: vi.fn() }
  const app = createApp(started.account, {
    bots,
    desktop,
    isPhone: () => phone,
    screenTransition: (_direction, update) => update(),
    ...told,
  })
  const conversations = createConversations(app, {
    enqueueMessage: vi.fn(async () => ({})),
    outbox: { getSnapshot: () => [], discard: vi.fn(), showWhile: (_user, _path, _body, work) => work() },
    uploadChatAttachment: vi.fn(async () => ({}) as never),
    focusComposer: vi.fn(),
    pinTranscript: vi.fn(),
    blur: vi.fn(),
    ...services,
  })
  const meetings = createMeetings(app)

  function get(): Workspace & MeetingsState {
    return { ...meetings.get(), ...conversations.get(), ...app.get(), bots: bots.get().list }
  }

  /** Hands each field to the store that has it. */
  function set({ bots: list, ...change }: Partial<Workspace>) {
    if (list) bots.store.setState({ list, isLoaded: true, isComplete: true })
    const fields = Object.entries(change)
    // A field goes by name to each store whose present state has it. One that neither state has is
    // dropped silently.
    app.store.setState(Object.fromEntries(fields.filter(([name]) => name in app.get())))
    conversations.set(Object.fromEntries(fields.filter(([name]) => name in conversations.get())))
  }

  return { ...started, ...told, writeBotList, bots, app, conversations, meetings, get, set }
}
