/*
 * Checks where messages from the desktop's main process take the window, and when they must take
 * it nowhere. A fake bridge records the listeners that the code under test registers, and `tell`
 * calls them by name as the main process would. The workspace behind them can be exchanged for
 * another account while the listeners stay, which is how late notices are tried. The last test
 * uses the same bridge for the live recording store.
 */
import { expect, test, vi } from 'vitest'
import type { AppNotice, DesktopBridge } from '#bridge/contract.ts'
import type { Surroundings } from '#renderer/app/app.ts'
import { liveMeeting as liveMeetingOf } from '#renderer/conversations/composer/live-meeting.ts'
import { createLiveRecording } from '#renderer/data/live-recording.ts'
import { startWorkspace, testBot } from '#renderer/workspace.test-support.ts'
import { createDesktopEvents } from './desktop-events.ts'

/**
 * Limits `tell` to bridge members whose names begin with "on", so a misspelt event fails type
 * checking instead of silently reaching no listener.
 */
type Told = keyof DesktopBridge & `on${string}`

/** The application under a main process that says what the test lets it. */
function startOnDesktop(members: Partial<DesktopBridge> = {}) {
  const listeners = new Map<string, (...args: unknown[]) => void>()
  // Any member beginning with "on" becomes a subscribing function, so optional calls such as
  // `desktop?.onOpenSettings?.()` do register. Other names come from `members` and are undefined
  // unless the test supplies them.
  const bridge = new Proxy(members, {
    get(known, name: string) {
      if (!name.startsWith('on')) return Reflect.get(known, name)
      return (listener: () => void) => {
        // One listener is kept per name: a second subscription to the same event replaces the
        // first.
        listeners.set(name, listener)
        return () => listeners.delete(name)
      }
    },
  })
  const desktop = bridge as Surroundings['desktop']
  const showNotice = vi.fn()
  let workspace = signIn('ada')
  // The workspace is passed as a getter, so listeners registered once here follow whoever `change`
  // signs in. The final call starts the listening.
  createDesktopEvents(() => workspace, desktop, { showNotice, dismissBrowser: () => {} })()

  function signIn(user: string | null) {
    const next = startWorkspace({ user, desktop })
    // The start differs from most expected places: a search is open over the meetings. A message
    // that should leave the window alone can thus be recognised by `modal` still being 'search'.
    next.set({ bots: [testBot('penny')], modal: 'search', section: 'meetings' })
    return next
  }

  const get = () => workspace.get()
  const change = (user: string | null) => {
    workspace.end()
    workspace = signIn(user)
  }
  // The spread copies the members of the first workspace. `get` is overridden because it has to
  // read the current one after `change`; the other copied members, `end` among them, stay with the
  // first.
  return {
    ...workspace,
    desktop,
    showNotice,
    get,
    change,
    tell: (name: Told, ...args: unknown[]) => listeners.get(name)?.(...args),
  }
}

const liveMeeting = { id: 'live', title: 'Standup', source: 'zoom' }
const meeting = expect.objectContaining({ id: 'm', tab: 'notes', query: '' })

// Each row is a message with its arguments and the part of the state it must produce. For a
// connector, the destination 'meetings' decides before a bot does, and a bot before the slug; a
// slug ending in '-meetings' with neither leaves the search open.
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
  { told: ['onConnectorReturn', 'googlecalendar-meetings'], expected: { modal: 'search' } },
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
  const { get, tell } = startOnDesktop()
  tell(name, ...args)
  expect(get()).toMatchObject(expected)
})

test('nothing leads anywhere for the account of before, or for nobody', () => {
  const { get, change, showNotice, tell } = startOnDesktop()
  const notice: AppNotice = { owner: 'ada', bot: 'penny', id: 'news', title: 'Penny', body: 'Done' }
  tell('onAppNotification', { ...notice, owner: 'ben' })
  expect(showNotice).not.toHaveBeenCalled()
  tell('onAppNotification', notice)
  // The second argument is the bot found for the notice, the third the function that follows it.
  // It is kept to be called after the account has changed.
  const [, face, open] = showNotice.mock.lastCall ?? []
  expect(face?.id).toBe('penny')

  change(null)
  const signedOut = get()
  open?.()
  tell('onNotificationOpen', { bot: 'penny', id: 'news' })
  tell('onConnectorReturn', 'gmail')
  expect(get()).toEqual(signedOut)

  // The kept function works again because it compares the notice's owner with the current account
  // id, not with the workspace it was made in.
  change('ada')
  open?.()
  expect(get().messageTarget).toEqual({ bot: 'penny', id: 'news' })
})

test('offers the meeting that is being transcribed, by the newest that is known of it', async () => {
  const recording = { phase: 'recording', live: { id: 'live', enabled: true }, title: '' }
  let answer = (_state: never) => {}
  const { account, desktop, end, tell } = startOnDesktop({
    // The executor hands out its resolve function, so the test decides when the bridge's answer to
    // `recordingState` arrives.
    recordingState: () => new Promise((resolve) => (answer = resolve)),
  })
  const store = createLiveRecording(account, desktop)
  // The event comes before the answer to the earlier question. The late 'idle' is older knowledge
  // and must not replace the recording.
  tell('onRecordingState', recording)
  answer({ phase: 'idle' } as never)
  await Promise.resolve()
  const { recording: known } = store.getState()
  expect(liveMeetingOf(known)).toEqual({
    kind: 'meeting',
    id: 'live',
    title: 'Meeting',
    source: 'desktop',
  })
  expect(liveMeetingOf({ ...recording, phase: 'stopping' } as never)).toBeNull()
  end()
  tell('onRecordingState', { phase: 'idle' })
  // `toBe` asks for the very same object: after the account has ended, an event must not touch the
  // store.
  expect(store.getState().recording).toBe(known)
})
