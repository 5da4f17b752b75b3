/*
 * Drives the message field in a real browser page with keys, clicks and a paste, and judges it
 * mostly by the draft text and the callbacks that come of them. Signing in comes first; the field
 * and the records it offers are loaded only after that. Each test mounts a composer through
 * compose(), whose store holds the draft: edits flow into it through onChange, and setDraft writes
 * to it from outside. Most tests type without clicking first, so they also need the field to take
 * the focus when it mounts.
 */
import { beforeAll, expect, onTestFinished, test, vi } from 'vitest'
import { page, userEvent } from 'vitest/browser'
import { useStore } from 'zustand'
import { createStore, type StoreApi } from 'zustand/vanilla'
import '#renderer/styles/layers.css'
import type { Bot } from '#common/records/bot.ts'
import type { Meeting } from '#common/records/meeting.ts'
import { mount } from '#renderer/mount.test-support.ts'
import { signInPage } from '#renderer/signed-in-page.test-support.ts'
import { arrival } from '../composer-handle.ts'
import type { ComposerInputHandle, ComposerInputProps } from './composer-input.tsx'

/**
 * Filled before the first test runs, so they can be read inside a test or a render, but not while
 * the tests are being declared.
 */
let owner = ''
let bots: Bot[] = []
let meetings: Meeting[] = []
let ComposerInput: (props: ComposerInputProps) => React.ReactNode

beforeAll(async () => {
  await page.viewport(1000, 700)
  ;({ owner } = await signInPage({ account: 'lively' }))
  // Imported here because a static import would run the module before the page is signed in.
  const { account } = await import('#renderer/data/account.ts')
  const { api } = account()
  bots = await api('/bots')
  meetings = await api('/meetings')
  ;({ ComposerInput } = await import('./composer-input.tsx'))
})

type Given = Partial<ComposerInputProps>

/** A composer whose draft is kept as the shell keeps it. */
function Composer({ draft, ...given }: Given & { draft: StoreApi<{ text: string }> }) {
  const { text } = useStore(draft)
  const [bot = { id: '', name: '' }] = bots
  const nothing = () => {}
  const required = {
    owner,
    bot,
    bots,
    placeholder: 'Message…',
    onSend: nothing,
    onFiles: nothing,
    onOpen: nothing,
  }
  const onChange = (next: string) => {
    // The spy hears of an edit before the store changes. The store then hands the same text back
    // as value, which the field finds equal to its document and leaves alone.
    given.onChange?.(next)
    draft.setState({ text: next })
  }
  // A test may override any required prop, but value and onChange come last, so the draft is
  // always the store's.
  return <ComposerInput {...required} {...given} value={text} onChange={onChange} />
}

function compose({ value = '', ...props }: Given = {}) {
  const store = createStore(() => ({ text: value }))
  const handle: { current: ComposerInputHandle | null } = { current: null }
  const spies = {
    onChange: vi.fn(),
    onSend: vi.fn(),
    onFiles: vi.fn(),
    onOpen: vi.fn(),
    closePicker: vi.fn(),
  }
  // A callback that a test passes itself takes the place of the spy, and the returned spy then
  // hears nothing.
  const given = { ref: handle, draft: store, ...spies, ...props }
  const { render } = mount(<Composer {...given} />)
  return {
    ...spies,
    handle,
    draft: () => store.getState().text,
    setDraft: (text: string) => store.setState({ text }),
    // Each change is laid over the first props, not over the change before it. The store stays the
    // same, so the draft lives on.
    change: (change: Given) => render(<Composer {...given} {...change} />),
  }
}

const chip = (bot: Pick<Bot, 'id' | 'name'> | undefined) => `[${bot?.name}](bot:${bot?.id})`
/**
 * Finds the field only while no typed menu is open, since its role is combobox as long as one
 * follows the caret.
 */
const field = () => page.getByRole('textbox', { name: /^Message/ })

test.each(['isUnasked', 'isFirst'] as const)(
  'takes the focus, but not for a conversation that %s while its user types elsewhere',
  async (mark) => {
    mount(<input aria-label="Name" />)
    const name = page.getByLabelText('Name')
    await userEvent.click(name)
    // Must be set before mounting: the field reads both marks in an effect as it mounts and then
    // clears them. That is why the second composer below takes the focus again.
    arrival[mark] = true
    compose()
    await expect.element(field()).toBeVisible()
    await expect.element(name).toHaveFocus()
    compose()
    await expect.element(field().nth(1)).toHaveFocus()
  },
)

test('the first conversation takes the focus that its user had in what came before the app', async () => {
  // With nothing else focused, the active element is the body, and then isFirst does not hold the
  // focus back.
  arrival.isFirst = true
  compose()
  await expect.element(field()).toHaveFocus()
})

test('a bot is named by typing, and Enter sends only once no menu is open', async () => {
  const { draft, onSend } = compose()
  const bot = bots[1]
  await userEvent.keyboard(
    `Ask a@b @${bot?.name.slice(0, 3).toLowerCase()}{Enter}about it{Shift>}{Enter}{/Shift}now`,
  )
  await expect.poll(draft).toBe(`Ask a@b ${chip(bot)} about it\nnow`)
  expect(onSend).not.toHaveBeenCalled()
  // A query may hold spaces, so this whole phrase is still one that finds nothing. Enter then only
  // closes the menu.
  await userEvent.keyboard(' #no such meeting')
  const empty = page.getByText('No matches.')
  await expect.element(empty).toBeVisible()
  await userEvent.keyboard('{Enter}')
  await expect.element(empty).not.toBeInTheDocument()
  expect(onSend).not.toHaveBeenCalled()
  // The first Enter sends, and the draft stays because the spy does not clear it. "@ 5" opens no
  // menu, as a query cannot begin with a space. Control+Enter is the second send.
  await userEvent.keyboard('{Enter} @ 5 @home{Shift>}{Enter}{/Shift}?{Control>}{Enter}{/Control}')
  expect(onSend).toHaveBeenCalledTimes(2)
  expect(draft()).toBe(`Ask a@b ${chip(bot)} about it\nnow #no such meeting @ 5 @home\n?`)
  await userEvent.keyboard('{Control>}a{/Control}{Shift>}{Enter}{/Shift}Anew')
  expect(draft()).toBe('\nAnew')
})

test('a menu closes with Escape, which then is for what lies around the field, and when the focus leaves', async () => {
  const taken: boolean[] = []
  const listen = ({ defaultPrevented }: Event) => taken.push(defaultPrevented)
  compose()
  await userEvent.keyboard('Ask @')
  await expect.element(page.getByRole('listbox')).toBeVisible()
  // Added once the menu is open, so that only the two Escapes are recorded. On the window it runs
  // after the handlers further in and sees whether they took the key.
  addEventListener('keydown', listen)
  onTestFinished(() => removeEventListener('keydown', listen))
  await userEvent.keyboard('{Escape}{Escape}')
  expect(taken).toEqual([true, false])

  await userEvent.keyboard(' @')
  await expect.element(page.getByRole('listbox')).toBeVisible()
  // Shift+Tab leaves the field, whereas a plain Tab would choose the highlighted option.
  await userEvent.keyboard('{Shift>}{Tab}{/Shift}')
  await expect.element(page.getByRole('listbox')).not.toBeInTheDocument()
})

test('a meeting is referred to with the arrow keys, and opened from its chip', async () => {
  const { draft, onOpen } = compose()
  await userEvent.keyboard('#')
  // Meetings load only once "#" is typed, so the arrows have to wait for the list. No day follows
  // "Meeting", as this title occurs once.
  await expect
    .poll(() => page.getByRole('option').elements()[0]?.textContent)
    .toBe(`${meetings[0]?.title}Meeting`)
  // The highlight goes from row 0 to 1, 2 and back to 1, which is the second meeting.
  await userEvent.keyboard('{ArrowDown}{ArrowDown}{ArrowUp}{Tab}')
  const { id, title = '', source = '' } = meetings[1] ?? {}
  await expect.poll(draft).toBe(`[${title}](meeting:${id}?source=${source}) `)
  await userEvent.click(page.getByRole('button', { name: `Open meeting: ${title}` }))
  expect(onOpen).toHaveBeenCalledExactlyOnceWith({ kind: 'meeting', id, title, source, meetingId: '' })
  // The first Backspace takes the space that came with the chip, the second the chip itself.
  await userEvent.keyboard('{Backspace}{Backspace}')
  await expect.poll(draft).toBe('')
})

test('what the user has moved to in a menu stays highlighted when newer ones come in above it', async () => {
  const { change, draft } = compose()
  const newcomer = { ...bots[0], id: 'new', name: 'Newcomer' } as Bot
  await userEvent.keyboard('@{ArrowDown}')
  // The bot moved to goes from row 1 to row 2. Enter must still choose it, so the highlight has to
  // follow the id and not the row.
  change({ bots: [newcomer, ...bots] })
  await expect.element(page.getByRole('option').first()).toHaveTextContent('Newcomer')
  await userEvent.keyboard('{Enter}')
  await expect.poll(draft).toBe(`${chip(bots[1])} `)
})

test('a draft from outside replaces the text without coming back as an edit', async () => {
  const { onChange, setDraft, handle } = compose({ value: 'Old' })
  const link = '[Plan](meeting:m1?source=zoom)'
  setDraft(`See ${link}\n\nand ${link}`)
  await expect.poll(() => page.getByRole('button', { name: 'Open meeting: Plan' }).length).toBe(2)
  expect(onChange).not.toHaveBeenCalled()
  // One call takes out both chips of the meeting and reports a single edit. The text around them
  // stays, even the space after "See".
  handle.current?.removeReference({ kind: 'meeting', id: 'm1' })
  expect(onChange).toHaveBeenCalledExactlyOnceWith('See \n\nand ')
})

test('pasted files are attached, and pasted text comes as plain text with chips', async () => {
  const { draft, onFiles } = compose({ value: 'Before ' })
  const clipboardData = new DataTransfer()
  const picture = new File(['png'], 'Screen.png', { type: 'image/png' })
  // The clipboard offers a file, HTML and plain text at once. The file goes to onFiles, the HTML
  // is passed over, and "\r\n" in the plain text becomes "\n".
  clipboardData.items.add(picture)
  clipboardData.setData('text/html', '<h1>Title</h1>')
  clipboardData.setData('text/plain', `${chip(bots[0])} first\r\nsecond`)
  field()
    .element()
    .dispatchEvent(new ClipboardEvent('paste', { clipboardData, bubbles: true, cancelable: true }))
  await expect.poll(draft).toBe(`Before ${chip(bots[0])} first\nsecond`)
  expect(onFiles).toHaveBeenCalledExactlyOnceWith([picture])
})

test('a button opens the search for a recipient, who is chosen once', async () => {
  const onBot = vi.fn()
  const onRecipient = vi.fn()
  const { change, draft, closePicker } = compose({ selectsRecipient: true, onBot, onRecipient })
  const bot = bots[1]
  // The second round must replace the chip of the first, so the draft holds one chip and not two.
  // The nonce also serves as the number of times the picker has been closed.
  for (const nonce of [1, 2]) {
    change({ picker: { kind: '@', left: 20, top: 400, nonce } })
    await userEvent.fill(page.getByRole('combobox', { name: 'Search bots' }), bot?.name ?? '')
    await userEvent.keyboard('{Enter}')
    await expect.poll(draft).toBe(`${chip(bot)} `)
    expect(onBot).toHaveBeenLastCalledWith(bot, `${chip(bot)} `)
    expect(closePicker).toHaveBeenCalledTimes(nonce)
  }
  expect(onRecipient).toHaveBeenLastCalledWith(bot?.id)
  expect(document.activeElement).toBe(field().element())
  await userEvent.keyboard('{Backspace}{Backspace}')
  await expect.poll(() => onRecipient.mock.lastCall).toEqual([null])
})

test('the search that a button opens stays above the phone’s keyboard that it brings up', async () => {
  const { change } = compose()
  change({ picker: { kind: '@', left: 20, top: 600, nonce: 1 } })
  const bottom = () => page.getByRole('dialog').element().getBoundingClientRect().bottom
  // The popup keeps 8 pixels from the button's top: 600 - 8 = 592. No .composer surrounds the
  // field here, so the picker's own top counts.
  await expect.poll(bottom).toBe(592)
  // An own property hides the getter of the prototype, and deleting it afterwards brings the real
  // height back.
  Object.defineProperty(visualViewport, 'height', { configurable: true, value: 300 })
  onTestFinished(() => void Reflect.deleteProperty(visualViewport ?? {}, 'height'))
  visualViewport?.dispatchEvent(new Event('resize'))
  // Read without polling, as the popup moves during the resize event itself: 300 - 8 = 292.
  expect(bottom()).toBe(292)
})

test('on a phone the field waits for a finger, and a long text scrolls in it alone', async () => {
  onTestFinished(() => page.viewport(1000, 700))
  await page.viewport(390, 700)
  const { draft } = compose()
  // Makes the page itself scrollable, without which the last check would pass whatever the field
  // did.
  const below = document.body.appendChild(document.createElement('div'))
  below.style.height = '2000px'
  onTestFinished(() => below.remove())
  // Typed before the field is touched, so it must not turn up in the draft.
  await userEvent.keyboard('lost')
  await userEvent.click(field())
  await userEvent.keyboard('line{Shift>}{Enter}{/Shift}'.repeat(20))
  await expect.poll(draft).toBe('line\n'.repeat(20))
  const { clientHeight, scrollHeight, scrollTop } = field().element()
  expect(clientHeight).toBe(180)
  // A precision of -1 allows a difference of less than 5 pixels from the very end.
  expect(scrollTop).toBeCloseTo(scrollHeight - clientHeight, -1)
  expect(document.scrollingElement?.scrollTop).toBe(0)
})
