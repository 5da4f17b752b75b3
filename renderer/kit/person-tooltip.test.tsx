/*
 * Drives `PersonTooltip` with a real pointer and keyboard, and checks its words, its place, and
 * what shows or hides it. Before each test the window gets a fixed size, from which the expected
 * pixels are reckoned, and the pointer is moved away, since one left over a control could open a
 * tooltip unasked.
 */
import type { ComponentProps } from 'react'
import { beforeEach, describe, expect, test, vi } from 'vitest'
import { page, userEvent } from 'vitest/browser'
import { mount } from '#renderer/mount.test-support.ts'
import '#renderer/styles/layers.css'
import { IconButton } from './icon-button.tsx'
import { PersonTooltip } from './person-tooltip.tsx'

const tooltip = page.getByRole('tooltip')

beforeEach(async () => {
  await page.viewport(1280, 840)
  await userEvent.unhover(document.body)
})

type Rest = Omit<ComponentProps<typeof PersonTooltip>, 'children'>

/** A control of 40 × 20 pixels at the given place. */
function Control({
  left = 600,
  top = 300,
  expanded = false,
  ...rest
}: Rest & {
  left?: number
  top?: number
  expanded?: boolean
}) {
  return (
    <PersonTooltip {...rest}>
      <button
        type="button"
        title="Native"
        aria-expanded={expanded}
        style={{ position: 'fixed', left, top, width: 40, height: 20 }}
      >
        M
      </button>
    </PersonTooltip>
  )
}

// Name and e-mail stand in neighbouring elements, so their text joins without a space. An e-mail
// that equals the name but for its case is not repeated, and an empty name gives way to the
// e-mail.
test.each([
  [{ name: ' Mira ', email: 'mira@example.com' }, 'Miramira@example.com'],
  [{ name: 'MIRA@example.com', email: 'mira@example.com' }, 'MIRA@example.com'],
  [{ name: '', email: 'mira@example.com', isSelf: true }, 'mira@example.com (Me)'],
  [{}, 'Unassigned'],
])('%o reads “%s”', async (person, text) => {
  mount(<Control {...person} />)
  // Focus by keyboard matches `:focus-visible`, which shows the tooltip without a pointer.
  await userEvent.tab()
  await expect.element(tooltip).toHaveTextContent(text)
  await expect.element(page.getByRole('button')).toHaveAccessibleDescription(/./)
})

describe('place', () => {
  // The numbers are the control's left and top, the tooltip's centre, and the edge expected on the
  // named side. With a distance of 8, a control at 80 has the tooltip's bottom at 72; one at 79 is
  // too near the top, and the tooltip begins at 79 + 20 + 8 = 107.
  test.each([
    ['above its control', 600, 80, 620, 72, 'bottom'],
    ['below one near the window’s top', 600, 79, 620, 107, 'top'],
    ['inside the window at its left edge', 0, 300, undefined, 292, 'bottom'],
    ['inside the window at its right edge', 1240, 300, undefined, 292, 'bottom'],
  ] as const)('%s', async (_, left, top, centre, edge, side) => {
    mount(
      <Control name={'A name as long as names can be, and then some more '.repeat(2)} {...{ left, top }} />,
    )
    await userEvent.tab()
    const box = tooltip.element().getBoundingClientRect()
    expect(box[side]).toBeCloseTo(edge, 0)
    if (centre) expect(box.left + box.width / 2).toBeCloseTo(centre, 0)
    else expect(Math.min(box.left, innerWidth - box.right)).toBeCloseTo(8, 0)
  })
})

test('shows on hover, and hides on a press, on leaving, on scrolling and on Escape', async () => {
  const onClick = vi.fn()
  mount(
    <div data-testid="list" style={{ height: 400, overflow: 'auto' }}>
      <div style={{ height: 900 }}>
        <PersonTooltip name="Ask about live meeting">
          <IconButton title="Ask" onClick={onClick} />
        </PersonTooltip>
      </div>
    </div>,
  )
  const control = page.getByRole('button', { name: 'Ask' })
  const list = page.getByTestId('list')
  const ways = {
    press: () => userEvent.click(control),
    leave: () => userEvent.hover(list, { position: { x: 300, y: 300 } }),
    // A scroll event of an inner element doesn't bubble; the tooltip hears it because it listens
    // on the window in the capture phase.
    scroll: () => list.element().scrollBy(0, 1),
    escape: () => userEvent.keyboard('{Escape}'),
  }
  for (const hide of Object.values(ways)) {
    // After a press, a scroll or Escape the pointer still rests on the control, and must leave
    // before it can enter anew.
    await userEvent.hover(list, { position: { x: 300, y: 300 } })
    await userEvent.hover(control)
    await expect.element(tooltip).toBeInTheDocument()
    await hide()
    await expect.element(tooltip).not.toBeInTheDocument()
  }
  expect(onClick).toHaveBeenCalledOnce()
})

test('a control with an open menu shows none; one that asks for it shows it on a click', async () => {
  const { render } = mount(<Control name="Mira" expanded />)
  await userEvent.hover(page.getByRole('button'))
  expect(tooltip.query()).toBeNull()
  render(<Control name="Mira" showOnClick />)
  // The press hides the tooltip and the click that follows shows it, so it stays only with
  // `showOnClick`.
  await userEvent.click(page.getByRole('button'))
  await expect.element(tooltip).toBeVisible()
})
