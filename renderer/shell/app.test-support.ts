import { vi } from 'vitest'
import type { Bot } from '#common/records/bot.ts'
import type { AppServices } from '#renderer/app/context.ts'
import type { Session } from '#renderer/data/client.ts'
import { createApp } from './create-app.ts'

type Answer = unknown | ((body: unknown) => unknown)

export function sessionOf(id: string, token = 'token') {
  return {
    access_token: token,
    user: { id, email: `${id}@example.com`, user_metadata: {} },
  } as unknown as Session
}

export function testBot(id: string, fields: Partial<Bot> = {}) {
  const usual = { hidden: false, pinned: false, unread: 0, created_at: '2026-01-01', updated_at: '' }
  return { id, name: id, ...usual, ...fields } as Bot
}

/** The application with a service of its own: `answers` by "METHOD /path", a function or a value. */
export function startTestApp({
  phone = false,
  services = {},
}: {
  phone?: boolean
  services?: Partial<AppServices>
} = {}) {
  const answers: Record<string, Answer> = {
    'GET /account/deletion': { pending: false },
    'POST /account/initialize': {},
    'GET /meeting-onboarding': { completed: true, step: 'done' },
    'GET /account/provisioning': { status: 'ready' },
    'GET /settings': {},
    'GET /bots': [],
  }
  const requests: string[] = []

  async function api(path: string, method = 'GET', body?: unknown) {
    const request = `${method} ${path}`
    requests.push(request)
    const answer = answers[request]
    const value = typeof answer === 'function' ? await answer(body) : answer
    if (value instanceof Error) throw value
    return value ?? []
  }

  const app = createApp({
    api: api as AppServices['api'],
    apiBase: () => 'http://service',
    backend: () => {
      throw new Error('No backend here')
    },
    initialize: async () => null,
    onSessionChange: () => () => {},
    endSession: async () => {},
    enqueueMessage: vi.fn(async () => ({}) as never),
    uploadChatAttachment: vi.fn(async () => ({}) as never),
    onMessageAccepted: () => () => {},
    closeBrowser: async () => {},
    readBotList: async () => undefined,
    prepareConversation: async () => {},
    writeBotList: vi.fn(),
    clearCaches: vi.fn(),
    desktop: undefined,
    desktopSetupComplete: () => true,
    calendarConnectionReturned: vi.fn(),
    isPhone: () => phone,
    screenTransition: (_direction, update) => update(),
    focusComposer: vi.fn(),
    pinTranscript: vi.fn(),
    blur: vi.fn(),
    setToastOwner: vi.fn(),
    showError: vi.fn(),
    showSuccess: vi.fn(),
    showNotice: vi.fn(),
    meetingFailed: vi.fn(),
    recordingRemoved: vi.fn(),
    ...services,
  })
  return { app, answers, requests }
}
