import { expect, test, vi } from 'vitest'
import type { App } from '#renderer/app/app.ts'
import { createMeetingRemoval } from './remove-meeting.ts'

const id = 'budget'
const idle = { pending: [], sending: [] }

test.each([
  ['is only at the service', {}, idle, ['DELETE /meetings/budget']],
  ['only waits on this computer', { local: true }, idle, ['here']],
  [
    'waits here, and has begun at the service',
    {},
    { ...idle, pending: [{ id }] },
    ['here', 'DELETE /meetings/budget'],
  ],
  ['is being sent', {}, { ...idle, sending: [id] }, ['here', 'DELETE /meetings/budget']],
  ['is being recorded', {}, { ...idle, live: { id } }, ['here', 'DELETE /meetings/budget']],
])('a meeting that %s is removed wherever it is', async (_, meeting, computer, removed) => {
  const log: string[] = []
  const app = {
    account: { api: async (path: string, method: string) => void log.push(`${method} ${path}`) },
    desktop: { recordingState: async () => computer, removeRecording: async () => void log.push('here') },
    get: () => ({}),
    set: vi.fn(),
  } as unknown as App
  await createMeetingRemoval(app)({ id, title: 'Budget', ...meeting }, async () => {})
  expect(log).toEqual(removed)
})
