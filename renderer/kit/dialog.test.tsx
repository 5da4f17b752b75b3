/*
 * Tests the dialog in a real browser: where the focus goes, who gets Escape, which presses close
 * it, and how a finger drags it down on a phone. Opener really closes its dialog, so the return of
 * the focus can be seen, while Sheet only records the calls and stays mounted. The two mocks are
 * shared by all tests and count from their last reset. Drag tests also control the clock and the
 * timers, and must restore both.
 */
import { type ReactNode, useState } from 'react'
import { beforeEach, describe, expect, test, vi } from 'vitest'
import { page, userEvent } from 'vitest/browser'
import { mount } from '#renderer/mount.test-support.ts'
import { preferReducedMotion, showPhone, touch } from '#renderer/phone.test-support.ts'
import { stopTimers } from '#renderer/stop-timers.test-support.ts'
import '#renderer/styles/layers.css'
import { Dialog } from './dialog.tsx'

const onClose = vi.fn()
const onSwipeClose = vi.fn()
const dialog = () => page.getByRole('dialog').element() as HTMLElement
/**
 * The match has to be exact: a loose one ignores case and finds parts of words, so Name would also
 * match the dialog called Rename.
 */
const named = (name: string) => page.getByLabelText(name, { exact: true }).element()
/**
 * Returns an unfinished poll; the caller adds the matcher and awaits it.
 */
const focused = () => expect.poll(() => document.activeElement)

beforeEach(async () => {
  onClose.mockReset()
  await page.viewport(1280, 840)
})

/** A page with the button that opens the dialog. */
function Opener({ children }: { children?: ReactNode }) {
  const [open, setOpen] = useState(false)
  const close = () => {
    onClose()
    setOpen(false)
  }
  return (
    <>
      <button type="button" onClick={() => setOpen(true)}>
        Open
      </button>
      {open && (
        <Dialog title="Rename" onClose={close}>
          {children}
        </Dialog>
      )}
    </>
  )
}

function Sheet({ children }: { children?: ReactNode }) {
  // The fixed height of 600 pixels is what the distances in the drag tests are measured against.
  return (
    <Dialog title="Sheet" className="test-sheet" onClose={onClose} onSwipeClose={onSwipeClose}>
      <style>{'.test-sheet { height: 600px }'}</style>
      {children}
    </Dialog>
  )
}

describe('focus', () => {
  test('returns to what opened the dialog also in Safari, where a click doesn’t focus a button', async () => {
    mount(<Opener />)
    const opener = page.getByText('Open').element() as HTMLElement
    // The DOM's own click fires the event without moving the focus, unlike userEvent.click, and so
    // behaves as a press does in Safari.
    opener.click()
    await expect.poll(() => document.activeElement?.closest('[role="dialog"]')).toBeTruthy()
    await userEvent.keyboard('{Escape}')
    await focused().toBe(opener)
  })

  test('goes to the first field, stays inside, and returns to what opened the dialog', async () => {
    // The hidden file input and the button come first, and neither may be taken for the first
    // field.
    mount(
      <Opener>
        <input type="file" hidden />
        <button type="button" aria-label="First" />
        <input aria-label="Name" />
      </Opener>,
    )
    await userEvent.click(page.getByText('Open'))
    await focused().toBe(named('Name'))
    // Name is the last stop, so Tab wraps to Close, which comes first, and then to First. Going
    // backwards from First leads to Close again.
    await userEvent.tab()
    expect(document.activeElement).toBe(named('Close'))
    await userEvent.tab()
    expect(document.activeElement).toBe(named('First'))
    await userEvent.tab({ shift: true })
    expect(document.activeElement).toBe(named('Close'))
    await userEvent.keyboard('{Escape}')
    expect(onClose).toHaveBeenCalledOnce()
    await focused().toBe(page.getByText('Open').element())
  })

  test.each([
    ['a field that focuses itself', true, 'Chosen'],
    ['the panel when fields are not wanted', false, 'Rename'],
  ])('goes to %s', async (_, focusInput, target) => {
    mount(
      <Dialog title="Rename" focusInput={focusInput}>
        <input aria-label="Name" />
        <input aria-label="Chosen" autoFocus />
      </Dialog>,
    )
    // Lets a frame pass, so that a focus the dialog moves late is not missed by a check that
    // succeeds too early.
    await new Promise(requestAnimationFrame)
    await focused().toBe(named(target))
  })

  test('goes to the first field also when its code comes later, unless the user has gone on', async () => {
    const { render } = mount(<Opener />)
    await userEvent.click(page.getByText('Open'))
    // Without a field in it the dialog takes the focus itself, until one arrives with the next
    // render.
    await focused().toBe(dialog())
    render(
      <Opener>
        <input aria-label="Name" />
      </Opener>,
    )
    await focused().toBe(named('Name'))

    // What is pressed that takes no focus leaves it to the panel.
    dialog().focus()
    render(
      <Opener>
        <input aria-label="Name" />
        <p>More</p>
      </Opener>,
    )
    // Waits until the new content is there; only then does an unmoved focus prove anything.
    await expect.element(page.getByText('More')).toBeVisible()
    expect(document.activeElement).toBe(dialog())
  })

  test('stays where it is when nothing can be reached', async () => {
    // The button behind is where Tab would end up if the dialog let the focus out.
    mount(
      <>
        <button type="button">Behind</button>
        <Dialog title="Busy" showClose={false} />
      </>,
    )
    await focused().toBe(dialog())
    await userEvent.tab()
    expect(document.activeElement).toBe(dialog())
  })
})

describe('Escape', () => {
  const expanded = (isExpanded: boolean) => (
    <button type="button" aria-haspopup="menu" aria-expanded={isExpanded}>
      Menu
    </button>
  )
  // The number says how often the dialog closes. The listener on the window must get the key in
  // just the other cases, hence 1 - closed below: a key that closes the dialog goes no further.
  test.each([
    ['closes the dialog and reaches nobody else', expanded(false), null, 1],
    ['closes a dialog that is a search itself', <input key="" role="combobox" aria-expanded />, null, 1],
    ['leaves the dialog while a menu in it is open', expanded(true), null, 0],
    ['belongs to an editor shown over the dialog', <input key="" data-dialog-popover="" />, null, 0],
    ['belongs to an alert dialog', null, <div key="" role="alertdialog" />, 0],
  ])('%s', async (_, inside, outside, closed) => {
    const shortcut = vi.fn()
    window.addEventListener('keydown', shortcut, { once: true })
    mount(
      <>
        <Dialog title="Rename" onClose={onClose}>
          {inside}
        </Dialog>
        {outside}
      </>,
    )
    // The key goes to whatever has the focus, so that has to be inside the dialog first.
    await expect.poll(() => dialog().contains(document.activeElement)).toBe(true)
    await userEvent.keyboard('{Escape}')
    expect(onClose).toHaveBeenCalledTimes(closed)
    expect(shortcut).toHaveBeenCalledTimes(1 - closed)
    // Where the dialog took the key the listener never fired, and once has not removed it; it
    // would count a key of the next test.
    window.removeEventListener('keydown', shortcut)
  })
})

test('Escape takes back what an input method composes, not the dialog', async () => {
  mount(
    <Dialog title="Rename" onClose={onClose}>
      <input aria-label="Name" />
    </Dialog>,
  )
  // The first round sends Escape while composing, and the check at the start of the second round
  // shows that it closed nothing. The second Escape is a plain one and closes.
  for (const isComposing of [true, false]) {
    expect(onClose).not.toHaveBeenCalled()
    named('Name').dispatchEvent(new KeyboardEvent('keydown', { key: 'Escape', isComposing, bubbles: true }))
  }
  expect(onClose).toHaveBeenCalledOnce()
})

test('a press on the backdrop closes; one that began in the panel does not', async () => {
  mount(<Opener />)
  await userEvent.click(page.getByText('Open'))
  const backdrop = page.elementLocator(dialog().parentElement as HTMLElement)
  // A press in the panel that is released on the backdrop makes the browser send the click to
  // their common ancestor, the backdrop itself. The target of the click alone therefore can't tell
  // the two cases apart.
  await userEvent.dragAndDrop(page.getByRole('dialog'), backdrop, { targetPosition: { x: 5, y: 5 } })
  expect(onClose).not.toHaveBeenCalled()
  // A point near the corner, because the panel covers the middle of the backdrop.
  await userEvent.click(backdrop, { position: { x: 5, y: 5 } })
  expect(onClose).toHaveBeenCalledOnce()
  expect(document.activeElement).toBe(page.getByText('Open').element())
})

describe('dragged by a finger on the phone', () => {
  const offset = () => dialog().style.getPropertyValue('--drawer-offset')

  // Runs after the outer beforeEach, so the phone's size replaces the wide window set there.
  beforeEach(async () => {
    onSwipeClose.mockReset()
    await showPhone()
  })

  const mountSheet = async (sheet: ReactNode) => {
    mount(sheet)
    // A panel that is still sliding in would not yet lie where the finger lands.
    await Promise.all(document.getAnimations().map(({ finished }) => finished))
  }

  /** Where the finger lands on the panel's empty part. */
  const start: [number, number] = [100, 400]
  const below = (travel: number): [number, number] => [100, 400 + travel]

  // Of 600 pixels, 150 are a quarter and close the sheet, while 140 at a slow pace don't. 30
  // pixels in 50 milliseconds close it by speed, 0.6 pixels per millisecond; 20 pixels in one
  // millisecond are faster still but too short a way.
  test.each([
    ['140 of 600 pixels in a second', 140, 1000, 0],
    ['150 of 600 pixels in a second', 150, 1000, 1],
    ['30 pixels in 50 milliseconds', 30, 50, 1],
    ['20 pixels in a moment', 20, 1, 0],
  ])('by %s', async (_, travel, elapsed, closed) => {
    await mountSheet(<Sheet />)
    // The clock stands still between press and lift, so the speed depends only on the numbers of
    // the case and not on how fast the test runs.
    const clock = vi.spyOn(performance, 'now').mockReturnValue(5000)
    await touch.press(start)
    await touch.move(below(travel))
    expect(offset()).toBe(`${travel}px`)
    clock.mockReturnValue(5000 + elapsed)
    // Timers must stop before the finger lifts; otherwise the settling could end before it is
    // looked at.
    stopTimers()
    await touch.lift()
    clock.mockRestore()
    await expect.poll(() => dialog().dataset.swipe).toBe('settling')
    expect(onSwipeClose).not.toHaveBeenCalled()
    // The callback comes only once the settling is over. After that no trace of the drag may
    // remain, whether the sheet closes or springs back.
    vi.runAllTimers()
    vi.useRealTimers()
    expect(dialog().dataset.swipe).toBeUndefined()
    expect(onSwipeClose).toHaveBeenCalledTimes(closed)
    expect(offset()).toBe('')
  })

  // From the start at 100, 400 the second case moves 60 pixels across and 40 down, so the larger
  // part decides. The third moves the same 40 down and nothing across, and the panel follows.
  test.each([
    ['upward', [100, 350], undefined],
    ['mostly sideways', [160, 440], undefined],
    ['downward', [100, 440], '40px'],
  ] as const)('it follows a first movement that goes %s only when that is down', async (_, to, moved) => {
    await mountSheet(<Sheet />)
    await touch.press(start)
    await touch.move([...to])
    expect(offset()).toBe(moved ?? '')
    await touch.lift()
  })

  test('a list that is scrolled down scrolls first, and a second finger ends the drag', async () => {
    await mountSheet(
      <Sheet>
        <ul aria-label="List" style={{ height: 400, overflow: 'auto' }}>
          <li style={{ height: 2000 }} />
        </ul>
      </Sheet>,
    )
    // With 100 pixels left to scroll up, a pull of 60 belongs to the list. At the top, the same
    // pull moves the panel.
    named('List').scrollTop = 100
    await touch.drag(start, below(60))
    expect(offset()).toBe('')
    await touch.lift()

    named('List').scrollTop = 0
    await touch.drag(start, below(60))
    expect(offset()).toBe('60px')
    await touch.press(below(60), [200, 500])
    // The panel is put back to 0px while the fingers are still down; an empty value would mean
    // that no drag had begun.
    expect(offset()).toBe('0px')
    await touch.lift()
  })

  test('only the upper of two dialogs follows, at once when nothing shall move', async () => {
    await preferReducedMotion()
    await mountSheet(
      <>
        <Dialog title="Lower" onSwipeClose={onClose} />
        <Sheet />
      </>,
    )
    stopTimers()
    await touch.drag(start, below(300))
    await touch.lift()
    // Two dialogs are open, so the settling one is found by its attribute and not by the role.
    await expect.poll(() => document.querySelector('[data-swipe="settling"]')).not.toBeNull()
    // Advancing by zero runs only timers that are already due, which shows that reduced motion
    // leaves no wait before the callback.
    vi.advanceTimersByTime(0)
    vi.useRealTimers()
    expect(onSwipeClose).toHaveBeenCalledOnce()
    expect(onClose).not.toHaveBeenCalled()
  })
})
