/*
 * Runs the whole application with its state followers and keyboard shortcuts against prepared
 * answers. Tests change the state or press keys, then check what the followers did to the state
 * and which requests they caused. Each start stores its ending in a shared variable that is called
 * after every test, so listeners on the window don't reach into the next one.
 */
import { afterEach, describe, expect, test, vi } from 'vitest'
import type { AppState } from '#renderer/app/state.ts'
import { sessionOf, startTestApp, testBot } from './app.test-support.ts'
import { followState } from './follow-state.ts'

let end = () => {}
afterEach(() => end())

function startFollowing(change: Partial<AppState> = {}) {
  const started = startTestApp()
  const { app, answers, requests } = started
  const bots = [testBot('old', { created_at: '1' }), testBot('young', { created_at: '2' })]
  answers['GET /bots'] = bots
  // Signing in comes first, then the bots and the test's own changes, and only then the followers,
  // so that they begin with the state the test describes.
  app.session.acceptSession(sessionOf('ada'))
  app.set({ storedBots: bots, ...change })
  const ends = [followState(app), app.shortcuts.listen()]
  end = () => {
    for (const each of ends) each()
  }
  // Counts exact matches of method and path, so a read of 'old' is never counted for 'young'.
  const countOf = (request: string) => requests.filter((one) => one === request).length
  return { ...started, countOf }
}

test('a conversation is read when it comes on view, not when its bot is the library’s recipient', () => {
  // 'young' is asked for, but in the meetings section the selection is moved to 'old', the bot
  // with the earlier `created_at`. No read may follow from that, as no conversation is on view.
  const { app, countOf } = startFollowing({ section: 'meetings', selected: 'young' })
  expect(app.get().selected, 'the library writes to the main bot').toBe('old')
  expect(countOf('POST /bots/old/read')).toBe(0)
  app.set({ section: 'bots' })
  expect(countOf('POST /bots/old/read')).toBe(1)
  // The bot is already open; going to a particular message in it counts as another viewing, which
  // raises the count from 1 to 2.
  app.navigation.openBot('old', { bot: 'old', id: 'found' })
  expect(countOf('POST /bots/old/read')).toBe(2)
  expect(countOf('POST /bots/young/read')).toBe(0)
})

test('leaving a bot ends what waited for it; leaving the Apps forgets the connector they opened on', () => {
  const { app } = startFollowing({ selected: 'old', section: 'bots' })
  const returnedConnector = { slug: 'gmail', time: 1 }
  app.set({
    exchangePeer: { id: 'young', name: '', color: '' },
    voicePending: { bot: 'old', id: '1' },
    returnedConnector,
    modal: 'plugins',
  })
  // Checked before leaving as well: the values must survive while the bot and the Apps stay open,
  // or the nulls below would prove nothing.
  expect(app.get()).toMatchObject({ returnedConnector, voicePending: { id: '1' } })
  app.navigation.openBot('young')
  expect(app.get()).toMatchObject({ exchangePeer: null, voicePending: null, returnedConnector: null })
})

test('while the user signs out, the list stays empty', async () => {
  const { app, requests } = startFollowing({ selected: 'old' })
  await vi.waitFor(() => expect(app.get().botsLoaded).toBe(true))
  // Emptied in place, because the test service keeps writing to this same array. What follows
  // counts only requests made from the sign-out on.
  requests.length = 0
  await app.session.signOut()
  expect(app.get()).toMatchObject({ storedBots: [], selected: null })
  expect(requests).toEqual([])
})

describe('the keyboard', () => {
  const reply = { id: 'message' } as AppState['reply']
  // `dispatchEvent` returns false when a listener called `preventDefault`, which has an effect
  // only on cancelable events. The result therefore tells whether the shortcut left the key alone.
  const press = (key: string, modifiers: KeyboardEventInit = {}) =>
    dispatchEvent(new KeyboardEvent('keydown', { key, cancelable: true, ...modifiers }))

  test.each([
    { key: 'k', modifiers: { metaKey: true }, expected: { modal: 'search', search: '' } },
    { key: 'K', modifiers: { ctrlKey: true, shiftKey: true }, expected: { modal: 'search' } },
    { key: 'n', modifiers: { ctrlKey: true }, expected: { modal: 'new' } },
    { key: 'I', modifiers: { ctrlKey: true, shiftKey: true }, expected: { pane: false } },
    { key: ',', modifiers: { metaKey: true }, expected: { modal: 'settings', settingsTab: 'meetings' } },
    { key: 'k', modifiers: {}, expected: { modal: null } },
  ])('$key with $modifiers gives $expected', ({ key, modifiers, expected }) => {
    // The starting values make each effect visible: an open pane can be closed, an old search
    // emptied, and the settings tab shown to be kept.
    const { app } = startFollowing({ pane: true, search: 'old', settingsTab: 'meetings' })
    const isFree = press(key, modifiers)
    expect(app.get()).toMatchObject(expected)
    // In this table every row with modifiers is a shortcut and must claim its key; the plain 'k'
    // must remain usable for typing.
    expect(isFree).toBe(!Object.keys(modifiers).length)
  })

  test('Escape takes back one thing at a time, and nothing under a new chat or a confirmation', () => {
    const { app } = startFollowing()
    app.set({ reply, pane: true, modal: 'new' })
    press('Escape')
    expect(app.get()).toMatchObject({ reply, pane: true })

    app.set({ modal: null })
    const confirmation = document.createElement('div')
    // The confirmation is recognised by its presence in the page, not by the state, so a bare
    // element with this role is enough to block both Escape and the search shortcut.
    confirmation.role = 'alertdialog'
    document.body.append(confirmation)
    press('Escape')
    press('k', { metaKey: true })
    expect(app.get()).toMatchObject({ reply, pane: true, modal: null })

    confirmation.remove()
    // One press per step: the first clears the reply and leaves the pane, the second closes the
    // pane.
    press('Escape')
    expect(app.get()).toMatchObject({ reply: null, pane: true })
    press('Escape')
    expect(app.get().pane).toBe(false)
  })
})

test('two devices in different places don’t correct each other for ever', async () => {
  const { app, answers, countOf } = startFollowing()
  const elsewhere = { timezone: 'Pacific/Kiritimati', timezone_mode: 'system' }
  let stored: object = elsewhere
  answers['GET /settings'] = () => stored
  // `elsewhere` is spread last, so it wins over the correction. The next read again shows the
  // other device's zone, as if that device had answered each correction.
  answers['PATCH /settings'] = (correction: object) => {
    // The other device answers at once.
    stored = { ...stored, ...correction, ...elsewhere }
    return {}
  }
  await vi.waitFor(() => expect(countOf('PATCH /settings')).toBeGreaterThan(0))
  await app.settings.sync()
  // Counted after a completed sync, so the two comparisons below measure only their own call: none
  // more for an answer to an event, exactly one more for a plain sync.
  const corrections = countOf('PATCH /settings')
  await app.settings.sync({ isAnswerToEvent: true })
  expect(countOf('PATCH /settings')).toBe(corrections)
  await app.settings.sync()
  expect(countOf('PATCH /settings'), 'whoever comes back to this device brings its zone').toBe(
    corrections + 1,
  )
})
