/*
 * Checks in a browser how a field bound with useInlineDraft keeps, saves, retries and restores
 * what is typed in it. A test mounts a bare field, drives it through the handle its latest render
 * gave, moves a fake clock, and compares the calls its save callback got, each a pair of new text
 * and the text it replaces. Held saves let a test act while an answer is outstanding, and
 * publishing an event stands for the service being back after an outage. Drafts live outside
 * React, in a map and in localStorage, so both are emptied before each test, and clearing the map
 * alone imitates a new page on the same device.
 */
import { flushSync } from 'react-dom'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { page } from 'vitest/browser'
import { AnswerError } from '#common/answer-error.ts'
import { account } from '#renderer/data/account.ts'
import { ApiRequestError } from '#renderer/data/client.ts'
import { publishEvent } from '#renderer/data/events/event-bus.ts'
import { lateError } from '#renderer/data/time-limits.ts'
import { Toaster } from '#renderer/kit/toaster.tsx'
import { mount } from '#renderer/mount.test-support.ts'
import { drafts, type SaveDraft } from './inline-drafts.ts'
import { type InlineDraftHandle, useInlineDraft } from './use-inline-draft.ts'

// With `spy` the real functions keep working, so `account()` gives a complete account until
// `signIn` replaces its answer.
vi.mock(import('#renderer/data/account.ts'), { spy: true })

function signIn(id: string) {
  const ending = new AbortController()
  // `account()` is called before the mock gets its new answer, so the fields other than `id` and
  // `signal` come from whoever was signed in until then. The function returned ends only this
  // account's signal; it doesn't change who is signed in.
  vi.mocked(account).mockReturnValue({ ...account(), id, signal: ending.signal })
  return () => ending.abort()
}

beforeEach(() => {
  vi.useFakeTimers()
  drafts.clear()
  localStorage.clear()
})
afterEach(() => void vi.useRealTimers())

/**
 * `keep` is the reverse of the hook's `flushOnUnmount`: left out, the field saves when it goes
 * away.
 */
type Binding = { name?: string; value?: string; save?: SaveDraft; keep?: boolean; optimistic?: boolean }
type Shown = { current?: InlineDraftHandle }

function Field({
  shown,
  name = 'title',
  value = 'one',
  save = accepted,
  ...rest
}: Binding & { shown: Shown }) {
  // Hands out the handle of each render, so that a test outside React can call it. A handle held
  // across renders would show old text, which is why tests ask `draft()` each time.
  shown.current = useInlineDraft(name, value, save, !rest.keep, rest.optimistic)
  return null
}

/** A field on the page; `draft()` is what it shows and does now. */
function field(first: Binding = {}) {
  const shown: Shown = {}
  const { render, unmount } = mount(<Field shown={shown} {...first} />)
  const draft = () => {
    // Makes React finish the updates that are waiting, with their layout effects, so the handle
    // read next belongs to the newest state.
    flushSync(() => {})
    if (!shown.current) throw new Error('The field is not on the page')
    return shown.current
  }
  // The new props replace all earlier ones. A test that leaves out `save` here gets the default
  // one, and its own would see no further calls.
  return { draft, unmount, render: (next: Binding) => render(<Field shown={shown} {...next} />) }
}

/**
 * Its message is the same as that of the plain error in `refuse`, but its type marks a lost
 * answer: such a save may have arrived and is tried again once the service is back.
 */
const noAnswer = new ApiRequestError('No connection', { requestKey: '', attempt: 1, method: 'PATCH' })
const accepted: SaveDraft = async () => {}
const saves = () => vi.fn(accepted)

/** A service that answers when the test says so. */
function heldSaves() {
  // In the order of the calls: index 0 answers the first save, index 1 the second. An index that
  // was not called yet is passed over silently, so a save has to be under way before it is
  // answered.
  const answers: PromiseWithResolvers<void>[] = []
  const save = vi.fn<SaveDraft>(() => {
    const answer = Promise.withResolvers<void>()
    answers.push(answer)
    return answer.promise
  })
  // Moves the clock by nothing, but lets the promises run that wait for the answer, such as a save
  // that follows at once.
  const settle = () => vi.advanceTimersByTimeAsync(0)
  return {
    save,
    accept(index: number) {
      answers[index]?.resolve()
      return settle()
    },
    refuse(index: number, error = new Error('No connection')) {
      answers[index]?.reject(error)
      return settle()
    },
  }
}

test('saves once, 800 ms after the last change', async () => {
  const save = saves()
  const { draft } = field({ save })
  for (const text of ['one t', 'one tw', 'one two']) {
    draft().change(text)
    await vi.advanceTimersByTimeAsync(300)
  }
  // The changes come at 0, 300 and 600 ms and the loop ends at 900. Counted from the last one the
  // save is due at 1400: 499 ms more lead to 1399, and the next one sends it.
  await vi.advanceTimersByTimeAsync(499)
  expect(save).not.toHaveBeenCalled()
  await vi.advanceTimersByTimeAsync(1)
  expect(save.mock.calls).toEqual([['one two', 'one']])
  expect(draft()).toMatchObject({ text: 'one two', base: 'one two', saved: true, dirty: false })
})

test('saves what was typed during a save right after it, never two at once', async () => {
  const { save, accept } = heldSaves()
  const { draft } = field({ save })
  const finished: string[] = []
  draft().change('two')
  void draft()
    .flush()
    .then(() => finished.push('first'))
  draft().change('three')
  void draft()
    .flush()
    .then(() => finished.push('second'))
  await vi.advanceTimersByTimeAsync(2000)
  expect(save.mock.calls).toEqual([['two', 'one']])
  // During a save `reset` passes on the draft's base, still 'one' here, and what was typed
  // meanwhile stays.
  draft().reset()
  expect(draft().text).toBe('three')

  await accept(0)
  expect(save.mock.calls).toEqual([
    ['two', 'one'],
    ['three', 'two'],
  ])
  // The first flush isn't done with its own text either: it waits until the draft has nothing left
  // to save, so both finish after 'three' was accepted.
  expect(finished).toEqual([])
  await accept(1)
  expect(finished.sort()).toEqual(['first', 'second'])
  expect(save).toHaveBeenCalledTimes(2)
})

test('a failed save keeps the text and waits for a retry', async () => {
  const { save, accept, refuse } = heldSaves()
  const { draft, unmount } = field({ save })
  draft().change('two')
  void draft().flush()
  await refuse(0)
  expect(draft()).toMatchObject({ text: 'two', base: 'one', error: 'No connection', saving: false })

  // After a refusal neither the timer, a flush nor the field's going away may send again. Each of
  // the three is tried here, and the count stays at one.
  draft().change('three')
  await vi.advanceTimersByTimeAsync(2000)
  await draft().flush()
  unmount()
  expect(save).toHaveBeenCalledTimes(1)

  // Same name, so the same draft with its text and error; only `retry` gets it moving again.
  const again = field({ save, value: 'one' })
  expect(again.draft()).toMatchObject({ text: 'three', error: 'No connection' })
  void again.draft().retry()
  await accept(1)
  expect(save.mock.lastCall).toEqual(['three', 'one'])
  expect(again.draft()).toMatchObject({ error: '', saved: true })
})

test('what an outage held up is saved by itself, and shows why until then', async () => {
  const save = saves().mockRejectedValueOnce(noAnswer).mockRejectedValueOnce(noAnswer)
  const { draft } = field({ save })
  draft().change('two')
  await draft().flush()
  draft().change('two and three')
  await vi.advanceTimersByTimeAsync(1_000)
  expect(draft()).toMatchObject({ text: 'two and three', error: 'No connection' })
  publishEvent(null)
  await vi.advanceTimersByTimeAsync(0)
  // The first may have arrived.
  expect(save.mock.lastCall).toEqual(['two and three', 'two'])
  expect(draft()).toMatchObject({ error: '', saved: true, dirty: false })
})

test.each(['before', 'during'])(
  'shows after an outage what others made of the text that was saved, read %s the next try',
  async (when) => {
    const { save, accept, refuse } = heldSaves()
    const { draft, render } = field({ save })
    draft().change('two')
    void draft().flush()
    await refuse(0, lateError())
    if (when === 'during') publishEvent(null)
    render({ save, value: 'two and theirs' })
    // Draws the new value before the next step, so the hook meets it while 'two' is unsaved and
    // leaves it unfollowed. Once 'two' is accepted, the value differs from the last one followed,
    // 'one', and replaces the text.
    draft()
    if (when === 'before') publishEvent(null)
    await accept(1)
    expect(draft()).toMatchObject({ text: 'two and theirs', error: '', dirty: false })
  },
)

test('what was given up during an outage stays given up', async () => {
  const { save, accept, refuse } = heldSaves()
  const { draft, render } = field({ save })
  async function hold() {
    draft().change('two')
    void draft().flush()
    await refuse(save.mock.calls.length - 1, lateError())
  }
  await hold()
  // Back to the base, so nothing is left to save and the error goes too.
  draft().change('one')
  await vi.advanceTimersByTimeAsync(1_000)
  expect(save).toHaveBeenCalledTimes(1)
  expect(draft().error).toBe('')

  // While the next try is under way, and its record shows the text already
  await hold()
  publishEvent(null)
  render({ save, value: 'two' })
  expect(draft()).toMatchObject({ saving: false, error: 'The backend took too long to respond.' })
  // The record shows 'two' already, but the try is still under way, so `reset` takes the base
  // 'one' instead. When 'two' then arrives after all, 'one' is saved over it.
  draft().reset()
  await accept(2)
  expect(save.mock.lastCall).toEqual(['one', 'two'])
  await accept(3)
  expect(draft()).toMatchObject({ text: 'one', error: '', dirty: false })
})

test('after an outage a text that waits for its user’s word is saved only as they wished it', async () => {
  const save = saves().mockRejectedValueOnce(lateError()).mockRejectedValueOnce(lateError())
  const { draft } = field({ save })
  // With `false` no timer starts: the text is sent only by a flush or a retry. What was flushed
  // was 'two', so the event must not send the 'tw' typed since. After the retry asked for 'tw',
  // the next event may.
  draft().change('two', false)
  await draft().flush()
  draft().change('tw', false)
  publishEvent(null)
  await vi.advanceTimersByTimeAsync(60_000)
  expect(save).toHaveBeenCalledTimes(1)

  await draft().retry()
  publishEvent(null)
  await vi.advanceTimersByTimeAsync(0)
  expect(save.mock.lastCall).toEqual(['tw', 'one'])
  expect(draft()).toMatchObject({ error: '', saved: true })
})

test('a name that is half typed when the service is back waits for its user', async () => {
  const { save, accept, refuse } = heldSaves()
  const { draft } = field({ save })
  draft().change('Anna', false)
  void draft().flush()
  await refuse(0, lateError())
  publishEvent(null)
  draft().change('Anna B', false)
  await accept(1)
  await vi.advanceTimersByTimeAsync(60_000)
  expect(save.mock.calls).toEqual([
    ['Anna', 'one'],
    ['Anna', 'one'],
  ])
  expect(draft()).toMatchObject({ text: 'Anna B', base: 'Anna', error: '' })
})

test('whoever retries while the service is still out hears how their own try went', async () => {
  const { save, refuse } = heldSaves()
  const { draft } = field({ save })
  draft().change('two')
  void draft().flush()
  await refuse(0, lateError())
  publishEvent(null)
  // The silent try from the event is still out. The retry shows as saving at once, the silent
  // one's refusal isn't reported, and the third call decides what the user sees.
  void draft().retry()
  expect(draft()).toMatchObject({ saving: true, error: '' })
  await refuse(1, lateError())
  expect(draft()).toMatchObject({ saving: true, error: '' })
  await refuse(2, lateError())
  expect(draft()).toMatchObject({ saving: false, error: 'The backend took too long to respond.' })
})

test('nothing is saved in another’s name, and who comes back has their text saved', async () => {
  const signOut = signIn('ada')
  const { save, accept, refuse } = heldSaves()
  const open = field({ save })
  const left = field({ name: 'left', save })
  for (const { draft } of [open, left]) draft().change('two')
  await vi.advanceTimersByTimeAsync(800)
  await refuse(0, lateError())
  // The new account is in place before the old signal ends, so whatever asks for the account on
  // that signal already gets the new one. The open fields still hold the account they were first
  // drawn with.
  signIn('ben')
  signOut()
  await refuse(1, new Error('Account changed'))
  open.unmount()
  left.unmount()
  publishEvent(null)
  await vi.advanceTimersByTimeAsync(60_000)
  expect(save).toHaveBeenCalledTimes(2)

  signIn('ada')
  const again = [field({ save }), field({ name: 'left', save })]
  await vi.advanceTimersByTimeAsync(800)
  await accept(2)
  await accept(3)
  for (const { draft } of again) expect(draft()).toMatchObject({ text: 'two', error: '', dirty: false })
})

test('a failed optimistic save puts the saved text back, but never over newer words', async () => {
  const { save, refuse } = heldSaves()
  const { draft } = field({ save, optimistic: true })
  draft().change('two')
  void draft().flush()
  await refuse(0)
  expect(draft()).toMatchObject({ text: 'one', error: 'No connection' })

  draft().change('three')
  expect(draft().error).toBe('')
  await vi.advanceTimersByTimeAsync(800)
  expect(save.mock.lastCall).toEqual(['three', 'one'])
  // Typed during the save, so the refusal leaves it alone. Without newer words, as above, the text
  // falls back to the base 'one'.
  draft().change('three and four')
  await refuse(1)
  expect(draft()).toMatchObject({ text: 'three and four', base: 'one', error: 'No connection' })
})

test('a forced save sends an unchanged text, also when it is asked for during another save', async () => {
  const { save, accept, refuse } = heldSaves()
  const { draft } = field({ save })
  await draft().flush()
  expect(save).not.toHaveBeenCalled()

  draft().change('Anna')
  void draft().flush()
  // The text is unsaved only until the first answer. The forced save must still follow, with
  // 'Anna' as both text and base, and a retry after its refusal remains forced. A plain flush
  // afterwards sends nothing.
  void draft().flush(true)
  await accept(0)
  expect(save.mock.calls).toEqual([
    ['Anna', 'one'],
    ['Anna', 'Anna'],
  ])
  await refuse(1)
  void draft().retry()
  expect(save).toHaveBeenCalledTimes(3)
  await accept(2)
  await draft().flush()
  expect(save).toHaveBeenCalledTimes(3)
})

test('saves a text with the callback of its own record after the view moved on', async () => {
  const first = heldSaves()
  const second = saves()
  const { draft, render } = field({ name: 'meeting A', save: first.save })
  draft().change('A1')
  void draft().flush()
  draft().change('A12')
  // Another name means another draft with its own binding. The binding of the first keeps its
  // callback, so 'A12' still goes to the first record.
  render({ name: 'meeting B', value: 'B', save: second })
  expect(draft().text).toBe('B')
  await first.accept(0)
  await first.accept(1)
  expect(first.save.mock.calls).toEqual([
    ['A1', 'one'],
    ['A12', 'A1'],
  ])
  expect(second).not.toHaveBeenCalled()
})

test('takes a value that changed elsewhere only while nothing is unsaved', () => {
  const save = saves()
  const { draft, render } = field({ save })
  render({ value: 'from another device', save })
  expect(draft()).toMatchObject({ text: 'from another device', dirty: false })
  draft().change('mine', false)
  render({ value: 'theirs', save })
  expect(draft()).toMatchObject({ text: 'mine', base: 'from another device' })
  // The value that came while 'mine' was unsaved wasn't taken over, but the hook remembers it as
  // its latest, and `reset` goes there rather than to the older base.
  draft().reset()
  expect(draft()).toMatchObject({ text: 'theirs', dirty: false })
})

test('a field that is opened again while it is being saved keeps its text, whatever was read meanwhile', async () => {
  const service = heldSaves()
  const first = field({ save: service.save })
  first.draft().change('one two')
  first.unmount()
  // Opened with the old 'one', which equals the base of the unsaved draft and so counts as
  // followed. After the save the base is 'one two', and the stale value doesn't put the old text
  // back.
  const { draft } = field()
  await service.accept(0)
  expect(draft()).toMatchObject({ text: 'one two', dirty: false })
})

test('two views of one field share its draft, and the last one to go saves it', async () => {
  const save = saves()
  const header = field({ save })
  const pane = field({ save })
  header.draft().change('two', false)
  await vi.advanceTimersByTimeAsync(0)
  expect(pane.draft().text).toBe('two')
  pane.unmount()
  expect(save.mock.calls).toEqual([['two', 'one']])

  const silent = field({ name: 'other', save, keep: true })
  silent.draft().change('two')
  // Typing started a timer. Going away clears it, and with `keep` nothing is flushed in its place.
  silent.unmount()
  await vi.advanceTimersByTimeAsync(2000)
  expect(save).toHaveBeenCalledTimes(1)
})

test('forgets the oldest idle drafts, never one that is shown, unsaved or still being drawn', () => {
  const unsaved = field({ name: 'unsaved', keep: true })
  unsaved.draft().change('typed')
  unsaved.unmount()
  field({ name: 'shown' })
  for (let index = 0; index < 298; index++) field({ name: `idle ${index}` }).unmount()
  expect(drafts.size).toBe(300)
  // This makes 301 drafts, cut to 250, so 51 go: 'idle 0' to 'idle 50'. The two oldest stay, one
  // being unsaved and the other shown, and 'idle 51' comes third.
  field({ name: 'one more' })
  expect(drafts.size).toBe(250)
  expect([...drafts.keys()].slice(0, 3)).toEqual(['unsaved', 'shown', 'idle 51'])

  drafts.clear()
  const segments = Array.from({ length: 600 }, (_, index) => index)
  // All 600 are opened within one render, before any of them is watched. Dropping some then would
  // part fields from their drafts.
  mount(segments.map((index) => <Field key={index} shown={{}} name={`segment ${index}`} />))
  expect(drafts.size).toBe(600)
})

test('what was unsaved when the page went away is there again, and saves itself', async () => {
  const before = field({ name: 'left', save: () => new Promise(() => {}) })
  before.draft().change('one two')
  before.draft().change('one two three')
  window.dispatchEvent(new Event('pagehide'))
  // The next page knows only what the device kept.
  drafts.clear()
  const save = saves()
  const { draft } = field({ name: 'left', value: 'changed elsewhere', save })
  expect(draft()).toMatchObject({ text: 'one two three', dirty: true })
  await vi.advanceTimersByTimeAsync(800)
  // The base is the kept 'one', not the value the new page was opened with, so the callback learns
  // which text the words were written on.
  expect(save.mock.calls).toEqual([['one two three', 'one']])
  drafts.clear()
  expect(field({ name: 'left', value: 'newest' }).draft().text).toBe('newest')
})

test.each<[string, SaveDraft]>([
  ['was on its way', () => new Promise(() => {})],
  ['had lost its answer', () => Promise.reject(noAnswer)],
])('what %s when the page went is saved before what was typed since', async (_, send) => {
  const { draft } = field({ name: 'left', save: send })
  draft().change('one wrold')
  await vi.advanceTimersByTimeAsync(800)
  // Whether the first text arrived is unknown, so the new page sends it again on 'one' and only
  // then the correction, on top of it.
  draft().change('one world')
  window.dispatchEvent(new Event('pagehide'))
  drafts.clear()
  const save = saves()
  field({ name: 'left', save })
  await vi.advanceTimersByTimeAsync(800)
  expect(save.mock.calls).toEqual([
    ['one wrold', 'one'],
    ['one world', 'one wrold'],
  ])
})

test('what a closed tab has left unsaved outlives what is saved in another one, and is there when its field opens again', async () => {
  const first = field({ name: 'shared' })
  const left = { text: 'one two', base: 'one' }
  // Written after the field was opened, as another tab would, so the open draft doesn't know of
  // it. Saving 'one more' must leave this entry alone; it is picked up at the next opening and
  // removed once saved.
  localStorage.setItem('unsaved:shared', JSON.stringify(left))
  first.draft().change('one more')
  await vi.advanceTimersByTimeAsync(800)
  expect(first.draft()).toMatchObject({ text: 'one more', dirty: false })
  first.unmount()
  const save = saves()
  expect(field({ name: 'shared', value: 'one more', save }).draft().text).toBe('one two')
  await vi.advanceTimersByTimeAsync(800)
  expect(save.mock.calls).toEqual([['one two', 'one']])
  expect(localStorage).toHaveLength(0)
})

test('what was typed in a record that was deleted meanwhile can be copied', async () => {
  // The field is gone when the refusal comes, so the offer to copy has to appear in the toaster.
  mount(<Toaster />)
  const copy = vi.spyOn(navigator.clipboard, 'writeText').mockResolvedValue()
  const { draft, unmount } = field({ save: () => Promise.reject(new AnswerError('Action not found', 404)) })
  draft().change('three hours of work')
  unmount()
  await vi.advanceTimersByTimeAsync(100)
  await page.getByRole('button', { name: 'Copy' }).click()
  expect(copy.mock.calls).toEqual([['three hours of work']])
  // The text can't be saved to this record any more, so nothing stays on the device to be tried
  // again.
  expect(localStorage).toHaveLength(0)
})
