import { expect, test, vi } from 'vitest'
import type { AppNotice, DesktopBridge } from '#bridge/contract.ts'
import type { AppServices } from '#renderer/app/context.ts'
import { sessionOf, startTestApp, testBot } from './app.test-support.ts'

type Told = keyof DesktopBridge & `on${string}`

/** The application under a main process that says what the test lets it. */
function startOnDesktop(members: Partial<DesktopBridge> = {}) {
  const listeners = new Map<string, (...args: unknown[]) => void>()
  const bridge = new Proxy(members, {
    get(known, name: string) {
      if (!name.startsWith('on')) return Reflect.get(known, name)
      return (listener: () => void) => {
        listeners.set(name, listener)
        return () => listeners.delete(name)
      }
    },
  })
  const started = startTestApp({ services: { desktop: bridge as AppServices['desktop'] } })
  const { app } = started
  app.desktopEvents.listen()
  app.session.acceptSession(sessionOf('ada'))
  app.set({ storedBots: [testBot('penny')], modal: 'search', section: 'meetings' })
  return { ...started, tell: (name: Told, ...args: unknown[]) => listeners.get(name)?.(...args) }
}

const liveMeeting = { id: 'live', title: 'Standup', source: 'zoom' }
const meeting = expect.objectContaining({ id: 'm', tab: 'notes', query: '' })

test.each([
  {
    told: ['onRecordingNavigate', { page: 'bots', id: 'penny', liveMeeting }],
    expected: {
      modal: null,
      section: 'bots',
      selected: 'penny',
      liveSelection: { bot: 'penny', reference: { kind: 'meeting', ...liveMeeting } },
    },
  },
  { told: ['onRecordingNavigate', { page: 'permissions' }], expected: { recordingPermissions: 'setup' } },
  {
    told: ['onRecordingNavigate', { page: 'recording-permissions' }],
    expected: { modal: null, recordingPermissions: 'start' },
  },
  {
    told: ['onRecordingNavigate', { page: 'calendar' }],
    expected: { modal: 'settings', settingsTab: 'meetings' },
  },
  {
    told: ['onRecordingNavigate', { page: 'meetings', id: 'm' }],
    expected: { modal: null, section: 'meetings', meetingTarget: meeting },
  },
  { told: ['onOpenSettings'], expected: { modal: 'settings', settingsTab: 'general' } },
  {
    told: ['onConnectorReturn', 'gmail'],
    expected: { modal: 'plugins', returnedConnector: expect.objectContaining({ slug: 'gmail' }) },
  },
  {
    told: ['onConnectorReturn', 'gmail', 'penny'],
    expected: { modal: null, section: 'bots', selected: 'penny' },
  },
  {
    told: ['onConnectorReturn', 'calendar', undefined, 'meetings'],
    expected: { modal: null, section: 'meetings', meetingTarget: null },
  },
  {
    told: ['onNotificationOpen', { bot: 'penny', id: 'news' }],
    expected: {
      modal: null,
      section: 'bots',
      selected: 'penny',
      messageTarget: { bot: 'penny', id: 'news' },
    },
  },
] as const)('$told leads to $expected', ({ told: [name, ...args], expected }) => {
  const { app, tell } = startOnDesktop()
  tell(name, ...args)
  expect(app.get()).toMatchObject(expected)
})

test('nothing leads anywhere for the account of before, or for nobody', () => {
  const { app, tell } = startOnDesktop()
  const notice: AppNotice = { owner: 'ada', bot: 'penny', id: 'news', title: 'Penny', body: 'Done' }
  tell('onAppNotification', { ...notice, owner: 'ben' })
  expect(app.services.showNotice).not.toHaveBeenCalled()
  tell('onAppNotification', notice)
  const [, face, open] = vi.mocked(app.services.showNotice).mock.lastCall ?? []
  expect(face?.id).toBe('penny')

  app.session.acceptSession(null)
  const signedOut = app.get()
  open?.()
  tell('onNotificationOpen', { bot: 'penny', id: 'news' })
  tell('onConnectorReturn', 'gmail')
  expect(app.get()).toEqual(signedOut)

  app.session.acceptSession(sessionOf('ada'))
  open?.()
  expect(app.get().messageTarget).toEqual({ bot: 'penny', id: 'news' })
})

test('offers the meeting that is being transcribed, by the newest that is known of it', async () => {
  const recording = { phase: 'recording', live: { id: 'live', enabled: true }, title: '' }
  let answer = (_state: never) => {}
  const { app, tell } = startOnDesktop({ recordingState: () => new Promise((resolve) => (answer = resolve)) })
  const stop = app.desktopEvents.followRecording()
  tell('onRecordingState', recording)
  answer({ phase: 'idle' } as never)
  await Promise.resolve()
  const { liveRecording } = app.get()
  expect(app.liveMeeting(liveRecording)).toEqual({
    kind: 'meeting',
    id: 'live',
    title: 'Meeting',
    source: 'desktop',
  })
  expect(app.liveMeeting({ ...recording, phase: 'stopping' } as never)).toBeNull()
  stop()
  tell('onRecordingState', { phase: 'idle' })
  expect(app.get().liveRecording).toBe(liveRecording)
})
