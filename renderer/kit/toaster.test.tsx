/*
 * Mounts the toaster in a real browser and drives it with keyboard, mouse and touch, checking what
 * its wrapper adds to sonner: where the focus goes, which host shows a toast, where toasts stand
 * and how they are swiped away. Toasts live in sonner's global state, not in the mounted tree, so
 * the tests post them with `toast()` and clear them after each run. Hosts get a duration of ten
 * minutes, so that none times out halfway. The last two tests need no toaster: they call the
 * phone's haptic feedback directly.
 */
import { toast } from 'sonner'
import { afterEach, expect, test, vi } from 'vitest'
import { page, userEvent } from 'vitest/browser'
import { mount } from '#renderer/mount.test-support.ts'
import { showPhone, touch } from '#renderer/phone.test-support.ts'
import { stopTimers } from '#renderer/stop-timers.test-support.ts'
import '#renderer/styles/layers.css'
import { Dialog } from './dialog.tsx'
import { hapticsKey, mobileFeedback } from './phone/mobile-feedback.ts'
import { takeBackToast } from './take-back-toast.ts'
import { Toaster } from './toaster.tsx'

/**
 * A locator looks the toast up afresh at each use, so it may be made before the toast appears or
 * after it has gone.
 */
const shown = (text: string) => page.getByRole('listitem').filter({ hasText: text })

afterEach(() => {
  toast.dismiss()
  delete document.documentElement.dataset.theme
  vi.restoreAllMocks()
})

test('a toast follows the theme, with its action in inverted colours', async () => {
  await page.viewport(1280, 840)
  const retry = vi.fn()
  mount(<Toaster duration={600_000} />)
  toast.error('Not saved', { action: { label: 'Retry', onClick: retry } })
  await expect.element(shown('Not saved')).toHaveAttribute('data-mounted', 'true')
  const action = page.getByText('Retry')
  const colours = new Set<string>()
  for (const theme of ['light', 'dark']) {
    document.documentElement.dataset.theme = theme
    const [surface, button] = [shown('Not saved'), action].map((part) => getComputedStyle(part.element()))
    // Inverted means swapped: the button's text has the toast's background colour, and its
    // background the toast's text colour.
    expect([button?.color, button?.backgroundColor]).toEqual([surface?.backgroundColor, surface?.color])
    colours.add(String(surface?.backgroundColor))
  }
  // Without two different surfaces the loop would also pass if the theme changed nothing.
  expect(colours.size).toBe(2)
  await userEvent.click(action)
  expect(retry).toHaveBeenCalledOnce()
})

test('the keyboard reaches a toast’s action also over a dialog', async () => {
  mount(
    <>
      <Toaster duration={600_000} />
      <Dialog title="Settings">
        <input aria-label="Name" />
      </Dialog>
    </>,
  )
  await expect.element(page.getByLabelText('Name')).toHaveFocus()
  toast.error('Not saved', { action: { label: 'Retry', onClick: () => {} } })
  await expect.element(shown('Not saved')).toHaveAttribute('data-mounted', 'true')
  // Alt+T is sonner's key for focusing its list. The first Tab then lands on the toast itself, the
  // second on its button.
  await userEvent.keyboard('{Alt>}t{/Alt}{Tab}{Tab}')
  await expect.element(page.getByText('Retry')).toHaveFocus()
})

test('a toast that goes leads back to where its action was pressed from, but not away from what is written since', async () => {
  mount(
    <>
      <Toaster duration={600_000} />
      <input aria-label="First" />
      <input aria-label="Second" style={{ marginTop: 200 }} />
    </>,
  )
  // Sonner closes a toast after its action unless the event's default is prevented. Here it has to
  // stay for the next message.
  const undo = { label: 'Undo', onClick: (event: Event) => event.preventDefault() }
  for (const next of ['First', 'Second']) {
    await page.getByLabelText('First').click()
    const id = toast('Removed', { action: undo as never })
    await expect.element(shown('Removed')).toHaveAttribute('data-mounted', 'true')
    await userEvent.keyboard('{Alt>}t{/Alt}{Tab}{Tab}{Enter}')
    // The same id changes the toast in place. Its focused button vanishes, the focus falls to the
    // body, and the wrapper's observer hands it back to First.
    toast.loading('Undoing', { id, action: undefined })
    await expect.element(page.getByText('Undo', { exact: true })).not.toBeInTheDocument()
    await expect.element(page.getByLabelText('First')).toHaveFocus()
    // In the second round the user has moved on before the toast goes, and its leaving must not
    // pull them back to First.
    if (next === 'Second') await page.getByLabelText(next).click()
    toast.dismiss(id)
    await expect.element(shown('Undoing')).not.toBeInTheDocument()
    await expect.element(page.getByLabelText(next)).toHaveFocus()
  }
})

test('Tab goes on past the toasts, or back to where their key was pressed, as after the last of several buttons', async () => {
  mount(
    <>
      <input aria-label="First" />
      <input aria-label="Second" />
      <Toaster duration={600_000} />
      <input aria-label="Last" style={{ marginTop: 200 }} />
    </>,
  )
  const first = page.getByLabelText('First')
  await first.click()
  for (const text of ['One', 'Two']) {
    toast(text, { action: { label: `Undo ${text}`, onClick: () => {} } })
    await expect.element(shown(text)).toHaveAttribute('data-mounted', 'true')
  }
  // Six stops: Second, then each of the two toasts and its button, then Last. Whoever comes by Tab
  // is not sent back.
  await userEvent.keyboard('{Tab}{Tab}{Tab}{Tab}{Tab}{Tab}')
  await expect.element(page.getByLabelText('Last')).toHaveFocus()
  await first.click()
  // After Alt+T the same four stops end at the fifth Tab, which returns to First. Shift+Tab from
  // the first toast leaves at the other end, with the same result.
  for (const way of ['{Tab}{Tab}{Tab}{Tab}{Tab}', '{Tab}{Shift>}{Tab}{/Shift}']) {
    await userEvent.keyboard(`{Alt>}t{/Alt}${way}`)
    await expect.element(first).toHaveFocus()
  }
  for (const text of ['Two', 'One']) {
    // Pressing with the mouse never takes the focus from First, as the wrapper prevents the
    // default of `mousedown`.
    await userEvent.click(page.getByText(`Undo ${text}`))
    await expect.element(shown(text)).not.toBeInTheDocument()
    await expect.element(first).toHaveFocus()
  }
})

test('what is told again while it is taken back stays', async () => {
  mount(<Toaster duration={600_000} />)
  for (const text of ['No connection', 'Not saved']) toast.error(text, { id: text })
  await expect.element(shown('No connection')).toHaveAttribute('data-mounted', 'true')
  stopTimers()
  // Its check is due at 1000 ms. The toast is told again at 500, so the check finds another object
  // under that id and leaves it. "Not saved", taken back at 500, is unchanged at 1500 and goes.
  takeBackToast('No connection')
  vi.advanceTimersByTime(500)
  // Later than in the same frame, for which the library itself has a rule.
  for (let frame = 0; frame < 3; frame++) await new Promise(requestAnimationFrame)
  toast.error('No connection', { id: 'No connection' })
  takeBackToast('Not saved')
  vi.advanceTimersByTime(1_000)
  vi.useRealTimers()
  await expect.element(shown('Not saved')).not.toBeInTheDocument()
  // Being on the page is not enough: a toast that is leaving stays there for a moment, marked as
  // removed.
  await expect.element(shown('No connection')).toHaveAttribute('data-removed', 'false')
})

test('a host with an id shows its own toasts only', async () => {
  mount(
    <>
      <Toaster duration={600_000} />
      <Toaster duration={600_000} id="browser" offset={{ top: 4 }} />
    </>,
  )
  toast('For everyone')
  toast('For the browser', { toasterId: 'browser' })
  await expect.element(shown('For everyone')).toBeVisible()
  await expect.element(shown('For the browser')).toBeVisible()
  // A toast's parent is its host's list, so different parents prove different hosts.
  const hosts = ['For everyone', 'For the browser'].map((text) => shown(text).element().parentElement)
  expect(hosts[0]).not.toBe(hosts[1])
})

test('a finger sends a toast away upwards, not downwards', async () => {
  await showPhone()
  mount(<Toaster duration={600_000} />)
  toast('Swipe me')
  await expect.element(shown('Swipe me')).toHaveAttribute('data-mounted', 'true')
  const place = () => shown('Swipe me').element().getBoundingClientRect()
  // Polled because the toast slides in. It comes to rest at the default height that the toaster
  // leaves for the phone's bar.
  await expect.poll(() => Math.round(place().top)).toBe(56)
  expect([place().left, innerWidth - place().right]).toEqual([16, 16])
  /** A toast follows the finger only once it has been drawn knowing which way that goes. */
  async function draw(travel: number) {
    const { style } = shown('Swipe me').element() as HTMLElement
    await touch.press([195, 85])
    await expect
      .poll(async () => {
        for (const part of [0.5, 1]) await touch.move([195, 85 + part * travel])
        // Until a swipe has begun the property is unset and parses to NaN, which counts as 0 and
        // makes the poll move again.
        return Number.parseFloat(style.getPropertyValue('--swipe-amount-y')) || 0
      })
      .not.toBe(0)
    await touch.lift()
  }
  // Down is not among the toaster's swipe directions, so the toast returns to 56.
  await draw(100)
  await expect.element(shown('Swipe me')).toHaveAttribute('data-removed', 'false')
  await expect.poll(() => Math.round(place().top)).toBe(56)
  await draw(-80)
  await expect.element(shown('Swipe me')).not.toBeInTheDocument()
})

test.each([
  ['by default', null, 'visible', 1],
  ['when wanted', 'true', 'visible', 1],
  ['not when turned off', 'false', 'visible', 0],
  ['not while the page is hidden', null, 'hidden', 0],
] as const)('phones tick %s', (_, preference, visibility, ticks) => {
  const vibrate = vi.spyOn(navigator, 'vibrate').mockReturnValue(true)
  vi.spyOn(document, 'visibilityState', 'get').mockReturnValue(visibility)
  // With null nothing is stored, which tests the default.
  if (preference) localStorage.setItem(hapticsKey, preference)
  mobileFeedback()
  // Restoring mocks doesn't clear the storage, so the key would reach the next case.
  localStorage.removeItem(hapticsKey)
  // No ticks compare with an empty list, one tick with a single call whose only argument is 10.
  expect(vibrate.mock.calls).toEqual(Array(ticks).fill([10]))
})

test('a gesture goes on where the browser keeps nothing for the page', () => {
  const vibrate = vi.spyOn(navigator, 'vibrate').mockReturnValue(true)
  // The storage's methods sit on the prototype; set on `localStorage` itself, a replacement would
  // be taken for an item to store.
  vi.spyOn(Storage.prototype, 'getItem').mockImplementation(() => {
    throw new DOMException('Access is denied for this document.', 'SecurityError')
  })
  mobileFeedback()
  expect(vibrate).toHaveBeenCalledOnce()
})
