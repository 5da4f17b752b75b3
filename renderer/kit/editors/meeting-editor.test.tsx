/*
 * Mounts the editor in a browser page, works it with clicks, keys and made-up clipboard events,
 * and judges it by what is on the page and by the calls to a mocked save function. Each of those
 * calls holds the new text and the text it is based on. The clock stands still unless a test moves
 * it, so a save can be traced to the delay, the save key or a click on the button outside.
 * Rendering again with another value plays the part of a change made elsewhere.
 */
import { type ComponentProps, Suspense, use, useEffect, useState } from 'react'
import { beforeEach, expect, test, vi } from 'vitest'
import { page, userEvent } from 'vitest/browser'
import '#renderer/styles/layers.css'
import { mount } from '#renderer/mount.test-support.ts'
import { stopTimers } from '#renderer/stop-timers.test-support.ts'
import { drafts, type SaveDraft } from './inline-drafts.ts'
import { MeetingEditor } from './meeting-editor.tsx'

beforeEach(() => {
  stopTimers()
  // The drafts outlive a mounted editor and nearly all tests share the key "notes", so a draft
  // left over would become the text of the next test.
  drafts.clear()
})

type Props = Partial<ComponentProps<typeof MeetingEditor>>

function open(props: Props = {}) {
  const save = vi.fn<SaveDraft>(async () => {})
  // New props are laid over those that open() got, not over those of the render before: after
  // render({ draftKey: 'another' }), render({ value: 'Two' }) is back at "notes".
  const view = (next: Props) => (
    <>
      <MeetingEditor draftKey="notes" value="" label="Notes" save={save} {...props} {...next} />
      {/* Where the toolbar never floats */}
      <button type="button" style={{ position: 'fixed', bottom: 0 }}>
        Elsewhere
      </button>
    </>
  )
  const { render } = mount(view({}))
  return { save, render: (next: Props) => render(view(next)) }
}

/**
 * Needs the focus in the editor, because the event goes to the active element. A browser inserts
 * nothing for an event made by a script, so whatever arrives was put there by the editor.
 */
function paste(text: string, html = '') {
  const clipboardData = new DataTransfer()
  clipboardData.setData('text/plain', text)
  clipboardData.setData('text/html', html)
  const event = new ClipboardEvent('paste', { clipboardData, bubbles: true, cancelable: true })
  document.activeElement?.dispatchEvent(event)
}

/**
 * Returns what the editor's copy handler wrote into the event, or an empty string if it wrote
 * nothing; the system's clipboard isn't involved.
 */
function copy() {
  const clipboardData = new DataTransfer()
  document.activeElement?.dispatchEvent(new ClipboardEvent('copy', { clipboardData, bubbles: true }))
  return clipboardData.getData('text/plain')
}

/**
 * Locators search anew at each use, so these stay valid when the editor is replaced.
 */
const notes = page.getByRole('textbox', { name: 'Notes' })
const elsewhere = page.getByRole('button', { name: 'Elsewhere' })
/**
 * Leaves out the second argument, the base text, for tests that only care about what was written.
 */
const saved = (save: ReturnType<typeof open>['save']) => save.mock.calls.map(([text]) => text)

test('writes markdown while the user types, and saves it 800 ms later', async () => {
  const { save } = open()
  await notes.click()
  // Two opening brackets type a single one, since a bracket begins a key code here. The second
  // Enter goes on with the list, which is why the last line is saved as a task though no box was
  // typed for it.
  await userEvent.keyboard('## Plan{Enter}[[ ] Call Mira{Enter}Write *it* **down**')
  // The two steps, 799 and 1, pin the delay to exactly 800 ms after the last key.
  await vi.advanceTimersByTimeAsync(799)
  expect(save).not.toHaveBeenCalled()
  await vi.advanceTimersByTimeAsync(1)
  expect(save.mock.calls).toEqual([['## Plan\n\n- [ ] Call Mira\n- [ ] Write *it* **down**', '']])
})

test('an asterisk between blanks stays, typed or pasted', async () => {
  const { save } = open()
  await notes.click()
  await userEvent.keyboard('5 * 3 * 2 is *much*, ')
  paste('and 4 * 2 * 2 is *less*')
  await userEvent.keyboard('{Control>}s{/Control}')
  // The doubled backslash is a single one in the text: a lone asterisk is escaped, while the pair
  // around a word remains emphasis.
  expect(saved(save)).toEqual(['5 \\* 3 \\* 2 is *much*, and 4 \\* 2 \\* 2 is *less*'])
})

test('makes links of addresses while the user types, and of no file or sentence', async () => {
  const { save } = open()
  await notes.click()
  // "Done.It" and "plan.md" have the shape of a domain name, yet only the web address and the mail
  // address may become links.
  await userEvent.keyboard('Done.It is in plan.md and at https://example.com/plan or ana@example.com now')
  await userEvent.keyboard('{Control>}s{/Control}')
  await expect.element(notes.getByRole('link').first()).toHaveTextContent('https://example.com/plan')
  expect(notes.getByRole('link').elements()).toHaveLength(2)
  expect(saved(save)[0]).toMatch(/^Done\.It is in plan\.md and at /)
})

test('a click with Ctrl opens a link, and one without sets the caret there', async () => {
  // Stands in for the real function, so no tab opens during the test.
  const openTab = vi.spyOn(window, 'open').mockReturnValue(null)
  open({ value: '[Plan](https://example.com/plan) and [notes](meeting:42)' })
  await notes.getByText('Plan').click()
  await notes.getByText('notes').click({ modifiers: ['Control'] })
  // Covers two clicks: a plain one on a web link, and one with Ctrl on a link whose scheme is
  // "meeting:".
  expect(openTab).not.toHaveBeenCalled()
  await notes.getByText('Plan').click({ modifiers: ['Control'] })
  expect(openTab.mock.lastCall?.[0]).toBe('https://example.com/plan')
})

test('saves at once with the save key and when the user leaves', async () => {
  const { save } = open({ value: 'One' })
  await notes.click()
  await userEvent.keyboard('{End} two')
  // True only for an "s" that reaches the window without having been prevented, which is when the
  // browser would open its own save dialog. Control and "s" are two key presses, hence two
  // results.
  const browserSaves = vi.fn((event: KeyboardEvent) => event.key === 's' && !event.defaultPrevented)
  addEventListener('keydown', browserSaves)
  await userEvent.keyboard('{Control>}s{/Control}')
  removeEventListener('keydown', browserSaves)
  expect(saved(save)).toEqual(['One two'])
  expect(browserSaves.mock.results.map(({ value }) => value)).toEqual([false, false])
  await userEvent.keyboard(' three')
  // The clock hasn't moved since the last key, so this second save can only come from leaving.
  await elsewhere.click()
  expect(saved(save)).toEqual(['One two', 'One two three'])
})

test('keeps the caret clear of what covers the lower edge of its area', async () => {
  // The box is 300 pixels high at the top of the window and its lowest 100 count as covered, so a
  // line in view must begin above 200.
  mount(
    <div
      style={{
        position: 'fixed',
        inset: '0 0 auto',
        height: 300,
        overflow: 'auto',
        scrollPaddingBottom: 100,
        paddingBottom: 100,
      }}
    >
      <MeetingEditor draftKey="notes" value="" label="Notes" save={async () => {}} />
    </div>,
  )
  await notes.click()
  // Twelve new lines are more than the box can show, so it has to scroll to follow the caret.
  await userEvent.keyboard('{Enter}'.repeat(12))
  const line = notes.element().lastElementChild?.getBoundingClientRect()
  expect(line?.top).toBeLessThan(200)
})

test('the toolbar at the caret belongs to the editor', async () => {
  const { save } = open({ value: 'One' })
  const toolbar = page.getByRole('toolbar', { name: 'Notes formatting' })
  expect(toolbar.elements()).toEqual([])
  await notes.click()
  await userEvent.keyboard('{End}')
  await expect.element(toolbar).toBeVisible()

  const bold = toolbar.getByRole('button', { name: 'Bold' })
  // The press mustn't count as leaving: the focus is still in the editor for the typing that
  // follows, and nothing has been saved before the click outside.
  await bold.click()
  await expect.element(bold).toHaveAttribute('aria-pressed', 'true')
  await userEvent.keyboard(' two')
  const style = toolbar.getByRole('combobox', { name: 'Text style' })
  await userEvent.selectOptions(style, 'Heading 2')
  await expect.element(style).toHaveValue('2')
  expect(save).not.toHaveBeenCalled()
  await elsewhere.click()
  // The blank was typed in bold as well, but is written before the asterisks, because markdown
  // doesn't open bold text with a blank after them.
  expect(saved(save)).toEqual(['## One **two**'])
  await expect.poll(() => toolbar.elements()).toEqual([])
})

test('a document with more in it than the editor knows stays whole', async () => {
  // Because of the picture and the HTML comment the text is edited as plain text, so even the
  // fixed toolbar stays away and each character but the added one comes back as it was.
  const readme = '# Plan\n\n![plan](plan.png)\n\n<!-- for the bot -->'
  const { save } = open({ value: readme, toolbar: 'fixed' })
  expect(page.getByRole('toolbar').elements()).toEqual([])
  await notes.click()
  await userEvent.keyboard('{Control>}{End}{/Control}!')
  await elsewhere.click()
  expect(saved(save)).toEqual([`${readme}!`])
})

test('text that nobody changed is never saved, however the editor would spell it', async () => {
  // Both the asterisks and the underlined title are spellings that the editor would replace by its
  // own.
  const { save } = open({ value: '* One\n* Two\n\nTitle\n===' })
  await notes.click()
  // Two edits that cancel each other out: the document is the same again, so neither leaving nor
  // the delay may save it.
  await userEvent.keyboard('x{Backspace}')
  await elsewhere.click()
  await vi.advanceTimersByTimeAsync(800)
  expect(save).not.toHaveBeenCalled()
})

test('plain text keeps its lines and takes only text from the clipboard', async () => {
  const { save } = open({ value: 'One\n\nthree', plainText: true })
  // The matcher folds blanks and line breaks into one blank, so this shows the words and not the
  // empty line between them.
  await expect.element(notes).toHaveTextContent('One three')
  // Gets in by keyboard, so the quiet text has to wake on focus and not only on a press.
  await userEvent.tab()
  await userEvent.keyboard('{Control>}{End}{/Control}{Enter}# four')
  // The two flavours differ on purpose: had the HTML been taken, a heading would arrive without
  // the line break before it.
  paste('\nfive', '<h1>five</h1>')
  await elsewhere.click()
  expect(saved(save)).toEqual(['One\n\nthree\n# four\nfive'])
})

// Three ways to write a task in HTML: a box right in the item, a box inside its paragraph, and an
// item that is itself the checkbox. In the last one a missing aria-checked means open.
test.each([
  '<li><input type="checkbox" checked disabled> Done</li><li><input type="checkbox" disabled> Open</li>',
  '<li><p><input type="checkbox" checked> Done</p></li><li><p><input type="checkbox"> Open</p></li>',
  '<li role="checkbox" aria-checked="true"><p>Done</p></li><li role="checkbox"><p>Open</p></li>',
])('pasted tasks keep their boxes: %s', async (items) => {
  const { save } = open()
  await notes.click()
  paste('Done\nOpen', `<ul>${items}</ul>`)
  await elsewhere.click()
  expect(saved(save)).toEqual(['- [x] Done\n- [ ] Open'])
})

// In the second case each cell reaches down through the rows below it, so row 1000 is 1000 cells
// wide and the grid has about a million places, though the markup is short.
test.each([
  ['wide cell', '<tr><td colspan="1000000">One</td></tr><tr><td>two</td></tr>'],
  ['high cells', `${'<tr><td rowspan="1000">'.repeat(1000)}One two`],
])('of a table that a %s makes endless, only the words are pasted', async (_, rows) => {
  const { save } = open()
  await notes.click()
  paste('One two', `<table>${rows}</table><p>three</p>`)
  await elsewhere.click()
  expect(saved(save)).toEqual(['One two\n\nthree'])
})

test('a pasted link brings no class along that would lay it over the page', async () => {
  open()
  await notes.click()
  paste('One', '<a class="overlay" href="https://example.com">One</a>')
  const link = notes.getByText('One')
  await expect.element(link).toHaveAttribute('href', 'https://example.com')
  await expect.element(link).not.toHaveAttribute('class')
})

test('plain fields get the words of a line, and of several the markdown', async () => {
  open({ value: '## Plan\n\n- **One**\n- Two' })
  await notes.click()
  // Selects through the page, and the editor hears of that a little later; hence the polling for
  // the copied text.
  getSelection()?.selectAllChildren(notes.getByRole('heading').element())
  await expect.poll(copy).toBe('Plan')
  await userEvent.keyboard('{Control>}a{/Control}')
  await expect.poll(copy).toBe('## Plan\n\n- **One**\n- Two')
})

test('a task is ticked without the focus, which would bring up a phone’s keyboard', async () => {
  const { save } = open({ value: '- [ ] One\n  - [ ] Two' })
  await notes.getByRole('checkbox', { name: 'Two' }).click()
  // The delay runs without the focus too, so a tick needs no leaving to be saved.
  await vi.advanceTimersByTimeAsync(800)
  expect(saved(save)).toEqual(['- [ ] One\n  - [x] Two'])
  await expect.element(notes).not.toHaveFocus()
})

test('a press in quiet text starts writing right there, with what was selected', async () => {
  const { save } = open({ value: 'One two three', plainText: true })
  // The place lies within the first word. "Four" replaces "One" only if the selection made in the
  // quiet text is carried over into the editor that takes its place.
  await notes.dblClick({ position: { x: 6, y: 10 } })
  await userEvent.keyboard('Four')
  await elsewhere.click()
  expect(saved(save)).toEqual(['Four two three'])
})

test('shows what changed elsewhere, but never under the user’s hands', async () => {
  const { render } = open({ value: 'One' })
  render({ value: 'Two' })
  await expect.element(notes).toHaveTextContent('Two')
  await notes.click()
  // While the editor has the focus the new value is held back; it shows once the user has left.
  render({ value: 'Three' })
  await expect.element(notes).toHaveTextContent('Two')
  await elsewhere.click()
  await expect.element(notes).toHaveTextContent('Three')
  await notes.click()
  await userEvent.keyboard('{Control>}z{/Control}')
  // The undo history mustn't contain the change from outside, or this key would bring back "Two".
  await expect.element(notes).toHaveTextContent('Three')
})

test('whoever goes on writing while a save is under way takes nothing away that others have added meanwhile', async () => {
  const { save, render } = open({ value: 'One' })
  const { promise, resolve } = Promise.withResolvers<void>()
  // The first save hangs until resolve() is called, so the new value and the next focus both come
  // while it is under way.
  save.mockReturnValueOnce(promise)
  await notes.click()
  await userEvent.keyboard('{End}, two')
  await elsewhere.click()
  render({ value: 'One, two\n\nAdded' })
  await notes.click()
  resolve()
  await userEvent.keyboard('{End}, three{Control>}s{/Control}')
  // The base is what this editor saved last, not the value that came in since. The pair thus says
  // that only ", three" is new; with "Added" in the base, the same text would look as if the user
  // had deleted it.
  expect(save.mock.lastCall).toEqual(['One, two, three', 'One, two'])
})

test('whoever leaves a text sees that others have taken their new words out again', async () => {
  const { render } = open({ value: 'One' })
  await notes.click()
  await userEvent.keyboard('{End}, two{Control>}s{/Control}')
  // First the editor's own save comes back as the value, then the old text, as if somebody had
  // removed the words. Both arrive while the user is still in the text.
  render({ value: 'One, two' })
  render({ value: 'One' })
  await elsewhere.click()
  await expect.element(notes).not.toHaveTextContent('two')
})

test('whoever comes back to a text goes on with what others have made of it', async () => {
  const { save, render } = open({ plainText: true, value: 'One' })
  await notes.click()
  await userEvent.keyboard('{End}!{Control>}s{/Control}')
  // Another key takes the editor of "notes" off the page, and its draft stays behind. The text has
  // to wake from the new value, so the second save is based on "Two" and not on "One!".
  render({ draftKey: 'another' })
  render({ value: 'Two' })
  await notes.click()
  await userEvent.keyboard('{End}?{Control>}s{/Control}')
  expect(save.mock.calls).toEqual([
    ['One!', 'One'],
    ['Two?', 'Two'],
  ])
})

test('what others changed meanwhile leaves the user’s own steps to be undone', async () => {
  const { render } = open({ value: '- One\n- Two\n\nThree' })
  await notes.getByText('One').dblClick()
  await userEvent.keyboard('{Delete}')
  await elsewhere.click()
  // Holds both the user's own deletion and somebody else's addition. Undo must then bring back
  // "One" and leave "and four" alone.
  render({ value: '-\n- Two\n\nThree and four' })
  await expect.element(notes).toHaveTextContent('TwoThree and four')
  await notes.getByText('Two').click()
  await userEvent.keyboard('{Control>}z{/Control}')
  await expect.element(notes).toHaveTextContent('OneTwoThree and four')
})

test('refuses to save too much, keeps it, and lets the user discard it', async () => {
  const { save, render } = open({ value: 'One', maxLength: 1000 })
  await notes.click()
  await userEvent.keyboard('{End} and two')
  await vi.advanceTimersByTimeAsync(800)
  render({ value: 'One and two' })
  // Together with the 11 characters already there this makes 1,011, over the limit of 1,000, so
  // the editor refuses before it calls save.
  paste('x'.repeat(1000))
  await vi.advanceTimersByTimeAsync(800)
  await expect
    .element(page.getByRole('alert'))
    .toHaveTextContent('Keep this under 1,000 characters. Your draft is kept.')
  await page.getByRole('button', { name: 'Discard draft' }).click()
  // Discarding goes back to the latest value, "One and two", not to the "One" that the editor was
  // opened with.
  await expect.poll(() => notes.element().textContent).toBe('One and two')
  await expect.element(notes).toHaveFocus()
  expect(save).toHaveBeenCalledExactlyOnceWith('One and two', 'One')
})

/**
 * Suspends until the promise is settled, which keeps everything in the same boundary behind its
 * fallback.
 */
const Later = ({ text }: { text: Promise<string> }) => <p>{use(text)}</p>

test('can be written in when the page around it is shown a moment later', async () => {
  // Time runs normally while the page is revealed. It is stopped again before the typing, so that
  // only leaving can cause the save.
  vi.useRealTimers()
  const { promise, resolve } = Promise.withResolvers<string>()
  const save = vi.fn<SaveDraft>(async () => {})
  mount(
    <Suspense fallback="Loading">
      <MeetingEditor draftKey="notes" value="One" label="Notes" toolbar="fixed" save={save} />
      <Later text={promise} />
    </Suspense>,
  )
  resolve('Elsewhere')
  await notes.click()
  stopTimers()
  await userEvent.keyboard('{End} two')
  await page.getByText('Elsewhere').click()
  expect(saved(save)).toEqual(['One two'])
})

/**
 * Changes the record inside a mounted tree when the window gets an event, as a page does that
 * moves on without being taken down.
 */
function Switching({ save }: { save: (key: string) => SaveDraft }) {
  const [key, setKey] = useState('A')
  useEffect(() => {
    const next = () => setKey('B')
    addEventListener('next-record', next)
    return () => removeEventListener('next-record', next)
  }, [])
  return <MeetingEditor draftKey={key} value={`Notes of ${key}`} label="Notes" save={save(key)} />
}

test('another record’s editor takes neither the text nor the typing', async () => {
  const calls: string[] = []
  // The name before each text tells whose save function was called, so a text that reaches the
  // wrong record would show.
  mount(<Switching save={(key) => async (text) => void calls.push(`${key}: ${text}`)} />)
  await notes.click()
  await userEvent.keyboard('{End}!')
  dispatchEvent(new Event('next-record'))
  await expect.element(notes).toHaveTextContent('Notes of B')
  // Well past the delay of 800 ms, so a late save under the key of B would be in the list as well.
  await vi.advanceTimersByTimeAsync(2000)
  expect(calls).toEqual(['A: Notes of A!'])
})
