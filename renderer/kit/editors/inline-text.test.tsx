/*
 * Runs the one-line field in a real browser and checks, by real key presses, when its text is
 * saved and what stays on screen. Where saving matters, a spied `save` records the new text
 * together with the text it replaces. Some tests stop the timers, so that the autosave delay can't
 * be what saved; others poll until the autosave or a retry has run.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import { cdp, page, userEvent } from 'vitest/browser'
import '#renderer/styles/layers.css'
import { mount } from '#renderer/mount.test-support.ts'
import { stopTimers } from '#renderer/stop-timers.test-support.ts'
import { drafts, type SaveDraft } from './inline-drafts.ts'
import { InlineText } from './inline-text.tsx'

// Drafts outlive their editors, and the tests share the key `title`: an entry left in the map
// would be found again by the next test's field, old text included.
beforeEach(() => drafts.clear())

/**
 * A locator searches anew whenever it is used, so it can be made before a field is mounted.
 */
const field = page.getByLabelText('Title')

test('Enter saves and leaves, Escape gives up what was typed', async () => {
  stopTimers()
  const save = vi.fn<SaveDraft>(async () => {})
  mount(<InlineText draftKey="title" value="One" label="Title" save={save} />)
  await expect.element(field).toHaveAttribute('title', 'One')
  const width = field.element().clientWidth
  await field.click()
  // Escape puts the saved text back before it leaves the field, so the flush on blur finds nothing
  // to save.
  await userEvent.keyboard('{End} more than two{Escape}')
  await expect.element(field).toHaveValue('One')
  await expect.element(field).not.toHaveFocus()
  expect(save).not.toHaveBeenCalled()

  await field.click()
  await userEvent.keyboard('{End} and a good deal more{Enter}')
  await expect.element(field).not.toHaveFocus()
  // Enter only leaves the field; it is the blur that saves, and just once. The base is still
  // `One`, because the first visit saved nothing.
  expect(save.mock.calls).toEqual([['One and a good deal more', 'One']])
  expect(field.element().clientWidth).toBeGreaterThan(width)
})

// Both keys leave by `blur()`, after which the browser has to remember where the field stood. If
// it forgot, Tab would not reach the button behind it.
test.each(['Enter', 'Escape'])('Tab goes on from a text that was left by %s', async (key) => {
  mount(
    <>
      <button type="button">Before</button>
      <InlineText draftKey="title" value="One" label="Title" save={async () => {}} />
      <button type="button">After</button>
    </>,
  )
  await field.click()
  await userEvent.keyboard(`{End} more{${key}}`)
  await expect.element(field).not.toHaveFocus()
  await userEvent.keyboard('{Tab}')
  await expect.element(page.getByRole('button', { name: 'After' })).toHaveFocus()
})

test('all of a long line shows, and stays one line', async () => {
  const { place } = mount(
    <InlineText draftKey="title" value="What the first ten shops say" label="Title" save={async () => {}} />,
  )
  place.style.width = '120px'
  // The line break and the spaces around it become one space, so `shops\n say` ends as `shops
  // say`.
  await field.fill('What the first ten shops\n say to us')
  await expect.element(field).toHaveValue('What the first ten shops say to us')
  const { clientHeight, scrollHeight } = field.element()
  // A height above 30 pixels shows that the text has wrapped in the narrow box; equal heights show
  // that none of it is left to scroll to.
  expect(clientHeight).toBeGreaterThan(30)
  expect(scrollHeight).toBe(clientHeight)
})

test('the caret stays beside its words when somebody else changes the text', async () => {
  const title = (value: string) => (
    <InlineText draftKey="title" value={value} label="Title" save={async () => {}} />
  )
  const { render } = mount(title('One two'))
  await field.click()
  // This puts the caret at 3, right behind `One`. The next text still starts with `One`, so the
  // caret stays at 3.
  await userEvent.keyboard('{Home}{ArrowRight}{ArrowRight}{ArrowRight}')
  render(title('One two three'))
  await expect.element(field).toHaveValue('One two three')
  // Now the words before the caret have moved. The text grows from 13 to 19 characters, so the
  // caret goes from 3 to 9, which is again right behind `One`.
  render(title('Zero, One two three'))
  await expect.element(field).toHaveValue('Zero, One two three')
  await userEvent.keyboard('!')
  await expect.element(field).toHaveValue('Zero, One! two three')
})

test('a word in the making stays one when somebody else changes the text', async () => {
  const save = vi.fn<SaveDraft>(async () => {})
  const title = (value: string) => <InlineText draftKey="title" value={value} label="Title" save={save} />
  const { render } = mount(title('One'))
  await field.click()
  await userEvent.keyboard('{End}')
  // The composition is left open on purpose. The autosave runs meanwhile and saves the
  // half-written word.
  await cdp().send('Input.imeSetComposition', { text: 'かい', selectionStart: 2, selectionEnd: 2 })
  await expect.poll(() => save.mock.calls).toEqual([['Oneかい', 'One']])
  // The new value must wait until the composition ends: the input method replaces its own
  // unfinished characters, and in a changed text they would stay beside the finished word.
  render(title('Our Oneかい'))
  await cdp().send('Input.insertText', { text: '会議' })
  await expect.element(field).toHaveValue('One会議')
})

test('a failed save says why and can be repeated', async () => {
  const save = vi.fn<SaveDraft>(async () => {})
  // An empty message falls back to the general sentence; the second failure brings its own words.
  save.mockRejectedValueOnce(new Error('')).mockRejectedValueOnce(new Error('No connection.'))
  mount(<InlineText draftKey="title" value="One" label="Title" save={save} />)
  await field.fill('Two')
  await userEvent.keyboard('{Enter}')
  const alert = page.getByRole('alert')
  await expect.poll(() => alert.element().textContent).toBe('Could not save. Your draft is kept.')
  await page.getByRole('button', { name: 'Retry save' }).click()
  await expect.poll(() => alert.element().textContent).toBe('No connection. Your draft is kept.')
  await page.getByRole('button', { name: 'Retry save' }).click()
  await expect.poll(() => alert.elements()).toEqual([])
  // Two failures have changed neither the typed text nor the base, so the last try sends the same
  // pair as the first.
  expect(save.mock.lastCall).toEqual(['Two', 'One'])
})

test('a date is saved once it is whole, or gone', async () => {
  stopTimers()
  const save = vi.fn<SaveDraft>(async () => {})
  mount(
    <InlineText
      draftKey="due"
      value="2026-03-31"
      label="Title"
      type="date"
      displayValue={(date) => `Due ${date}`}
      placeholder="No due date"
      save={save}
    />,
  )
  field.element().focus()
  await userEvent.keyboard('05')
  // Three seconds are more than the usual 800 ms delay but less than the ten seconds a date gets,
  // so the half-typed date must not be saved here.
  vi.advanceTimersByTime(3000)
  await userEvent.keyboard('152027')
  // Which day that is depends on the computer's language.
  const { value } = field.element() as HTMLInputElement
  await expect.element(page.getByText(`Due ${value}`, { exact: true })).toBeVisible()
  await userEvent.keyboard('{Tab}{Tab}')
  // None of the days that its first digits make
  await expect.poll(() => save.mock.calls).toEqual([[value, '2026-03-31']])
  // An emptied date is a value too: it is saved as an empty text, and the placeholder takes its
  // place.
  await field.fill('')
  await expect.element(page.getByText('No due date')).toBeVisible()
  expect(save.mock.lastCall?.[0]).toBe('')
})
