/*
 * Mounts a `SwipeReference` row in a browser page and checks what fingers, mouse and keyboard make
 * of it. Before each test the mocks are reset and the window becomes a phone's; the test then
 * mounts a row with its own options, acts on it, and reads the result from the row's inline
 * transform, the mocks' calls and the roles on the page. `touch.drag` leaves the finger down, so
 * the row can be looked at before `touch.lift`. The swipe tests stop the timers, while the tests
 * of a hold leave them running.
 */
import type { ComponentProps } from 'react'
import { beforeEach, describe, expect, test, vi } from 'vitest'
import { page, userEvent } from 'vitest/browser'
import { mount } from '#renderer/mount.test-support.ts'
import { showPhone, touch } from '#renderer/phone.test-support.ts'
import { stopTimers } from '#renderer/stop-timers.test-support.ts'
import '#renderer/styles/layers.css'
import { SwipeReference } from './swipe-reference.tsx'

const onReference = vi.fn()
const onOpen = vi.fn()
const onDelete = vi.fn<() => Promise<void>>()
const onRead = vi.fn()
const tick = vi.fn(() => true)

type Rest = Partial<ComponentProps<typeof SwipeReference>>

const botRow: Rest = {
  deleteLabel: 'Delete Travel',
  onDelete,
  leadingAction: { label: 'Mark as read', name: 'Mark as read Travel', icon: 'R', onSelect: onRead },
  trailingAction: { label: 'Pin', icon: 'P', onSelect: vi.fn() },
}

/** A row across the screen, from 0 to 60 pixels below its top. */
function mountRow(options: Rest = {}) {
  return mount(
    <div style={{ position: 'absolute', inset: 0 }}>
      <SwipeReference onReference={onReference} {...options}>
        <button type="button" style={{ width: '100%', height: 60 }} onClick={onOpen}>
          Row
        </button>
      </SwipeReference>
      <p>Elsewhere</p>
    </div>,
  )
}

/**
 * Throws when there is no row: `offset` would else read a missing row as 0, the same as one at
 * rest.
 */
function row() {
  const found = document.querySelector<HTMLElement>('.swipe-reference')
  if (!found) throw new Error('No row')
  return found
}

/** Where the content is on its way to. */
const offset = () =>
  Number(
    row()
      .querySelector<HTMLElement>('.swipe-content')
      ?.style.transform.match(/-?[\d.]+/)?.[0] ?? 0,
  )

/**
 * Locators search the page anew at each use, so they can stand here before anything is mounted.
 */
const menu = page.getByRole('menu')
const button = (name: string) => page.getByRole('button', { name })

beforeEach(async () => {
  // The reset comes first, as it would also drop the resolved value that `onDelete` gets next. It
  // clears what an earlier test made `onDelete` return.
  vi.resetAllMocks()
  onDelete.mockResolvedValue()
  Object.defineProperty(navigator, 'vibrate', { value: tick, configurable: true })
  await showPhone()
})

describe('a finger that moves a row', () => {
  // On a busy computer it would else rest long enough to be holding.
  beforeEach(stopTimers)

  // Each case gives the options, the finger's travel, the offset while it is down, the offset
  // after the lift, and the number of references. An open side rests at 72 pixels for one button
  // and 144 for two. At half speed beyond 104 pixels, a travel of 144 shows as 104 + 40 / 2 = 124.
  test.each([
    ['takes a reference at 100 pixels', {}, 100, 100, 0, 1],
    ['takes none at 70', {}, 70, 70, 0, 0],
    ['is followed at half speed past the revealed width', {}, 144, 124, 0, 1],
    ['uncovers nothing at 39 pixels to the left', { onDelete }, -39, -39, 0, 0],
    ['uncovers the delete button at 40', { onDelete }, -40, -40, -72, 0],
    ['does not go left without anything to delete', {}, -100, 0, 0, 0],
    ['still goes left on a disabled row', { onDelete, disabled: true }, -60, -60, -72, 0],
    ['does not go right on a disabled row', { onDelete, disabled: true }, 100, 0, 0, 0],
    ['uncovers a bot’s action on its right way', botRow, 40, 40, 72, 0],
    ['uncovers a bot’s two buttons on its left way', botRow, -90, -90, -144, 0],
  ] as const)('%s', async (_, options, travel, during, after, references) => {
    mountRow(options)
    await touch.drag([200, 30], [200 + travel, 30])
    await expect.poll(offset).toBe(during)
    await touch.lift()
    await expect.poll(offset).toBe(after)
    expect(onReference).toHaveBeenCalledTimes(references)
    // One tick goes with each reference; uncovering a side gives none.
    expect(tick).toHaveBeenCalledTimes(references)
    expect(onOpen).not.toHaveBeenCalled()
  })

  test('ticks once, however often it crosses the mark, and scrolls when it starts downward', async () => {
    mountRow()
    await touch.press([100, 30])
    // From 100 these are travels of 50, 80, 50 and 80 pixels, so the finger passes the mark at 72
    // twice and ends beyond it.
    for (const x of [150, 180, 150, 180]) await touch.move([x, 30])
    await touch.lift()
    expect(tick).toHaveBeenCalledOnce()
    await touch.press([100, 10])
    // 4 pixels aside and 15 down make this a scroll, and the gesture stays one: the 100 pixels to
    // the right that follow do not move the row.
    await touch.move([104, 25])
    await touch.move([200, 30])
    expect(offset()).toBe(0)
    await touch.lift()
    expect(onReference).toHaveBeenCalledOnce()
  })

  test('leaves an open side to be closed by a press elsewhere; the next press on the row opens it', async () => {
    mountRow({ onDelete })
    await touch.drag([200, 30], [100, 30])
    await touch.lift()
    await expect.poll(offset).toBe(-72)
    await userEvent.click(page.getByText('Elsewhere'))
    expect(offset()).toBe(0)
    await userEvent.click(page.getByText('Row'))
    expect(onOpen).toHaveBeenCalledOnce()
  })
})

test('a deletion that fails leaves the row at rest and usable', async () => {
  // Holds the promise's reject function, so that the deletion stays pending until the test has
  // seen the disabled button.
  let fail = (_: Error) => {}
  onDelete.mockReturnValue(new Promise((_, reject) => (fail = reject)))
  mountRow({ onDelete, deleteLabel: 'Delete action' })
  await userEvent.tab()
  // The first Tab reaches the row's own button, the second the delete button, whose focus opens
  // the left side.
  await userEvent.tab()
  expect(offset()).toBe(-72)
  await userEvent.keyboard('{Enter}')
  await expect.element(button('Delete action')).toBeDisabled()
  fail(new Error('offline'))
  await expect.element(button('Delete action')).toBeEnabled()
  // `remove` catches the rejection, then enables the button and brings the row to rest.
  expect(offset()).toBe(0)
  expect(onDelete).toHaveBeenCalledOnce()
})

test('a bot’s action runs once the row is back', async () => {
  stopTimers()
  mountRow(botRow)
  await touch.drag([200, 30], [260, 30])
  await touch.lift()
  await userEvent.click(button('Mark as read Travel'))
  // The one tick comes from pressing the button, not from the swipe that uncovered it.
  expect([onRead.mock.calls.length, tick.mock.calls.length, offset()]).toEqual([1, 1, 0])
})

describe('the menu', () => {
  test('opens under a finger that stays, whose lift opens nothing', async () => {
    mountRow({ onDelete })
    await touch.press([380, 30])
    // A drift of 4 pixels aside and 6 down still counts as staying.
    await touch.move([376, 36])
    await expect.element(menu).toBeVisible()
    await touch.lift()
    expect(tick).toHaveBeenCalledOnce()
    expect(onOpen).not.toHaveBeenCalled()
    const panel = page.getByRole('dialog', { name: 'Meeting options' }).element() as HTMLElement
    // The menu does not fit to the right of x = 380, so it is moved left to 390 - 244 = 146. Its
    // top is the 30 of the first touch, not the 36 that the finger drifted to.
    expect([panel.style.left, panel.style.top]).toEqual([`${390 - 244}px`, '30px'])
  })

  test('chooses nothing by the lift of the finger that opened it, where the window’s end leaves it below', async () => {
    // With a window only 100 pixels high the menu has to move up, which puts an entry under the
    // finger.
    await page.viewport(390, 100)
    mountRow({ onDelete })
    await touch.press([200, 44])
    await expect.element(menu).toBeVisible()
    // Listens on the window in the capture phase, which a click reaches before the menu can stop
    // it. It must be set up before the lift, or the click could be missed.
    const lifted = new Promise((resolve) => addEventListener('click', resolve, { capture: true, once: true }))
    await touch.lift()
    await lifted
    // This press starts on the menu itself, so its click counts. The single call below shows that
    // the earlier lift deleted nothing.
    await userEvent.click(page.getByRole('menuitem', { name: 'Delete' }))
    expect(onDelete).toHaveBeenCalledOnce()
  })

  test.each([
    ['finger', () => touch.press([350, 30]).then(touch.lift)],
    ['mouse', () => userEvent.click(page.getByTestId('backdrop'), { position: { x: 350, y: 30 } })],
  ])('closes for a press beside it with the %s, which opens nothing', async (_, press) => {
    mountRow({ onDelete })
    await userEvent.tab()
    const opener = document.activeElement
    await userEvent.keyboard('{Shift>}{F10}{/Shift}')
    // The backdrop has no role or name to find it by, so the mouse case gets a test id to aim at.
    document.querySelector('.meeting-context-backdrop')?.setAttribute('data-testid', 'backdrop')
    await press()
    await expect.element(menu).not.toBeInTheDocument()
    expect(document.activeElement).toBe(opener)
    // A browser takes 300 ms to tell a tap from the first of two.
    await new Promise((resolve) => setTimeout(resolve, 400))
    expect(onOpen).not.toHaveBeenCalled()
  })

  test('is worked by keyboard and gives the focus back', async () => {
    const onHide = vi.fn()
    mountRow({
      onDelete,
      menuActions: [
        { label: 'Hide', icon: null, onSelect: onHide },
        { label: 'Share', icon: null, onSelect: vi.fn(), disabled: true },
      ],
    })
    await userEvent.tab()
    const opener = document.activeElement
    const focusedText = () => document.activeElement?.textContent
    await userEvent.keyboard('{Shift>}{F10}{/Shift}')
    await expect.poll(focusedText).toBe('Hide')
    // "Share" is disabled and is skipped, so the arrows go round between "Hide" and "Delete",
    // wrapping at both ends.
    for (const [key, text] of [
      ['ArrowDown', 'Delete'],
      ['ArrowDown', 'Hide'],
      ['ArrowUp', 'Delete'],
      ['Home', 'Hide'],
    ]) {
      await userEvent.keyboard(`{${key}}`)
      expect(focusedText()).toBe(text)
    }
    await userEvent.keyboard('{Escape}')
    expect(menu.query()).toBeNull()
    expect(document.activeElement).toBe(opener)
    // The row must take clicks again once the menu has closed; Enter on its button is one.
    await userEvent.keyboard('{Enter}')
    expect(onOpen).toHaveBeenCalledOnce()
  })

  test.each([
    [{ onDelete }, 1],
    [{}, 0],
  ])('opens for a right click only where something can be deleted', async (options, menus) => {
    await page.viewport(1280, 840)
    mountRow(options)
    await userEvent.click(page.getByText('Row'), { button: 'right' })
    expect(menu.elements()).toHaveLength(menus)
    if (!menus) return
    await userEvent.click(page.getByRole('menuitem', { name: 'Delete' }))
    expect(onDelete).toHaveBeenCalledOnce()
    // An entry closes the menu before it acts, so the menu is gone without waiting for the
    // deletion.
    expect(menu.query()).toBeNull()
    expect(onOpen).not.toHaveBeenCalled()
  })
})
