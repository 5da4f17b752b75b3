/*
 * Runs followPlace against a workspace made for each test and checks what it does to the app, the
 * bots and the conversations. A test sets the place and the bots, starts following, then changes a
 * store or sends a focus event, and reads the outcome from the stores or from the number of read
 * requests. Apart from the change of window width, the expectations come right after the change,
 * so the followers are also held to acting at once. The arrival object belongs to its module and
 * outlives a single test.
 */
import { expect, onTestFinished, test, vi } from 'vitest'
import { page } from 'vitest/browser'
import { startWorkspace, testBot } from '#renderer/workspace.test-support.ts'
import { arrival } from './composer-handle.ts'
import { followPlace } from './follow-place.ts'

type Options = Parameters<typeof startWorkspace>[0]

/**
 * Bots and place are set before followPlace starts, so its followers find them there. What
 * `change` holds is spread last and may replace the two bots.
 */
function startFollowing(
  change: Parameters<ReturnType<typeof startWorkspace>['set']>[0] = {},
  options?: Options,
) {
  const workspace = startWorkspace(options)
  workspace.set({
    bots: [testBot('old', { created_at: '1' }), testBot('young', { created_at: '2' })],
    ...change,
  })
  followPlace(workspace.conversations)
  return workspace
}

test('a conversation is read when it comes on view, not when its bot is the library’s recipient', () => {
  const { app, countOf } = startFollowing({ section: 'meetings', selected: 'young' })
  expect(app.get().selected, 'the library writes to the main bot').toBe('old')
  expect(countOf('POST /bots/old/read')).toBe(0)
  app.go({ section: 'bots' })
  // Nothing is unread here, yet a request goes out: readConversation asks about unread messages
  // only before it pins the transcript, not before markRead.
  expect(countOf('POST /bots/old/read')).toBe(1)
  app.go({ section: 'bots', selected: 'old', messageTarget: { bot: 'old', id: 'found' } })
  // Section and bot are the same as before; the new messageTarget alone makes readConversation run
  // again.
  expect(countOf('POST /bots/old/read')).toBe(2)
  expect(countOf('POST /bots/young/read')).toBe(0)
})

test('what arrives while its reader looks on is never shown as unread', () => {
  const focus = vi.spyOn(document, 'hasFocus').mockReturnValue(true)
  onTestFinished(() => focus.mockRestore())
  const { bots, countOf } = startFollowing({ section: 'bots', selected: 'old' })
  // Opening the conversation has already read it, so only what is added to this count matters.
  const before = countOf('POST /bots/old/read')
  bots.store.setState({ list: [testBot('old', { unread: 1 }), testBot('young', { unread: 1 })] })
  expect(['old', 'young'].map((id) => bots.find(id)?.unread)).toEqual([0, 1])
  expect(countOf('POST /bots/old/read')).toBe(before + 1)
})

test('an open conversation that its reader marks as unread stays so until they come back', () => {
  const focus = vi.spyOn(document, 'hasFocus').mockReturnValue(true)
  onTestFinished(() => focus.mockRestore())
  const { app, bots, conversations, countOf } = startFollowing({ section: 'bots', selected: 'old' })
  const before = countOf('POST /bots/old/read')
  // Must come before the unread count: readNewMessages runs as soon as the list changes and would
  // set the 1 back to 0.
  conversations.set({ staysUnread: true })
  bots.change('old', { unread: 1 })
  dispatchEvent(new FocusEvent('focus'))
  // Leaving clears staysUnread, but by then young is on view, so the 1 of old remains.
  app.go({ selected: 'young' })
  expect(bots.find('old')?.unread).toBe(1)
  expect(countOf('POST /bots/old/read')).toBe(before)
  app.go({ selected: 'old' })
  expect(bots.find('old')?.unread).toBe(0)
  expect(countOf('POST /bots/old/read')).toBe(before + 1)
})

test('what arrives is read again once the mark of its conversation has gone on another device', () => {
  const focus = vi.spyOn(document, 'hasFocus').mockReturnValue(true)
  onTestFinished(() => focus.mockRestore())
  const { bots, conversations } = startFollowing({ section: 'bots', selected: 'old' })
  conversations.set({ staysUnread: true })
  // The 1 has to come first. endMark follows whether anything is unread, so only the step from 1
  // to 0 makes it run and clear staysUnread.
  for (const unread of [1, 0]) bots.change('old', { unread })
  bots.change('old', { unread: 1 })
  expect(bots.find('old')?.unread).toBe(0)
})

test('what arrives behind a dialog is read once that closes', () => {
  const focus = vi.spyOn(document, 'hasFocus').mockReturnValue(true)
  onTestFinished(() => focus.mockRestore())
  const { bots } = startFollowing({ section: 'bots', selected: 'old' })
  const dialog = document.createElement('div')
  dialog.role = 'dialog'
  document.body.append(dialog)
  bots.change('old', { unread: 1 })
  expect(bots.find('old')?.unread).toBe(1)
  // Taking the dialog away changes no store. The focusin event is what makes readNewMessages look
  // again, and it must bubble to reach the listener on the window.
  dialog.remove()
  document.body.dispatchEvent(new FocusEvent('focusin', { bubbles: true }))
  expect(bots.find('old')?.unread).toBe(0)
})

test('leaving a bot ends what waited for it', () => {
  const { app, conversations, get } = startFollowing({ selected: 'old' })
  app.set({ exchangePeer: { id: 'young', name: '', color: '' } })
  conversations.set({
    typingSubmission: { bot: 'old', id: '1', created_at: '' },
    reply: { id: 'message' } as never,
  })
  app.set({ selected: 'young' })
  expect(get()).toMatchObject({ exchangePeer: null, typingSubmission: null, reply: null })
})

test('a begun reply outlasts a look around, until the search leads to another message', () => {
  const { app, conversations, get } = startFollowing({ selected: 'old' })
  const found = { bot: 'old', id: 'found' }
  const replied = { bot: 'old', id: 'replied' }
  app.set({ messageTarget: found })
  conversations.set({ reply: { id: 'replied' } as never })
  // Each round checks the reply before it moves on. Null and the same `found` object change
  // nothing, and `replied` has the reply's own id; only the last `found` differs from where the
  // user was led before, so its effect is checked after the loop.
  for (const messageTarget of [null, found, null, replied, found]) {
    expect(get().reply).toMatchObject({ id: 'replied' })
    app.set({ messageTarget })
  }
  expect(get().reply).toBeNull()
  conversations.set({ reply: { id: 'replied' } as never })
  // A copy with the same id is another object. reachMessage compares objects, so finding the same
  // message again counts as being led there anew.
  app.set({ messageTarget: { ...found } })
  expect(get().reply, 'found once more').toBeNull()
})

// A bot that is missing from the list is given up only if the list is complete; then the first
// visible one, old, takes its place.
test.each([
  { known: 'a complete list without it', isComplete: true, selected: 'old' },
  { known: 'a list that may lack it', isComplete: false, selected: 'just made' },
])('the bot that is open stays or goes with $known', ({ isComplete, selected }) => {
  const { app, bots } = startFollowing()
  expect(app.get().selected).toBe('old')
  // selectBot follows the bots, not the selection, so this unknown id is judged only when the list
  // changes below.
  app.set({ selected: 'just made' })
  bots.store.setState({ list: [testBot('old')], isComplete })
  expect(app.get().selected).toBe(selected)
})

test('of a list that was emptied nobody stays selected', () => {
  const { app, bots } = startFollowing()
  app.go({ selected: null })
  bots.empty()
  expect(app.get().selected).toBeNull()
})

test('a window that becomes narrow goes on showing the conversation, not its details', async () => {
  await page.viewport(1280, 840)
  const { get } = startFollowing({ section: 'bots', pane: true }, { phone: true })
  await page.viewport(640, 840)
  await expect.poll(() => get().pane).toBe(false)
})

// The two places take the two branches of endDictation: outside the bots section the closed
// composer counts as hidden, within it the open pane does.
test.each([
  { where: 'back to the list of bots', place: { section: 'team' } },
  { where: 'on to the bot’s details', place: { pane: true } },
] as const)('a phone’s microphone goes off when its user goes $where', async ({ place }) => {
  const { app, conversations, get } = startFollowing({ section: 'bots', selected: 'old' }, { phone: true })
  await conversations.voiceOf('old').start()
  expect(conversations.voiceOf('old').getSnapshot().phase).toBe('recording')
  app.set(place)
  // Leaving ends the recording but keeps what was said, which goes on to be transcribed; cancel
  // then frees the bot.
  expect(conversations.voiceOf('old').getSnapshot().phase).toBe('transcribing')
  conversations.voiceOf('old').cancel()
  expect(get().voiceBusy).toEqual({ old: false })
})

test('a bot that is deleted elsewhere takes its phone’s user back to the list, and says why', () => {
  const { app, bots, showError } = startFollowing({ section: 'bots', selected: 'young' }, { phone: true })
  bots.store.setState({ list: [testBot('old')] })
  expect(app.get()).toMatchObject({ section: 'team', selected: 'old' })
  expect(showError).toHaveBeenCalledExactlyOnceWith('This bot is no longer available.')
  expect(arrival.isUnasked).toBe(true)
})

test('the first conversation is known as such', () => {
  startFollowing()
  // selectBot writes both fields whenever it has to choose, so a true isUnasked from an earlier
  // test doesn't last. Nobody was selected before, hence isFirst.
  expect(arrival).toEqual({ isUnasked: false, isFirst: true })
})
