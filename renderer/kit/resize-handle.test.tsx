/*
 * Moves the edge of a panel by keys and by dragging, and checks the width that comes of it.
 * `Panel` holds the width and hands it back to the handle, so a change goes through `onChange`,
 * the state and a new render before a test can see it.
 */
import { useState } from 'react'
import { beforeEach, expect, test } from 'vitest'
import { page, userEvent } from 'vitest/browser'
import { mount } from '#renderer/mount.test-support.ts'
import '#renderer/styles/layers.css'
import { ResizeHandle } from './resize-handle.tsx'

beforeEach(() => page.viewport(1280, 840))

function Panel({ reverse = false, initial = 300 }) {
  const [width, setWidth] = useState(initial)
  return (
    <div style={{ position: 'absolute', left: reverse ? 600 : 0, width, height: 300 }}>
      <ResizeHandle label="Edge" width={width} min={240} max={400} reverse={reverse} onChange={setWidth} />
    </div>
  )
}

const edge = page.getByRole('separator', { name: 'Edge' })

// A press is worth 10: 396 + 10 is held at 400, and 500 - 10 = 490 comes back to 400 as well.
test.each([
  ['its right edge', false, 300, { ArrowRight: 310, ArrowLeft: 290 }],
  ['its left edge', true, 300, { ArrowRight: 290, ArrowLeft: 310 }],
  ['its right edge, up to the bound', false, 396, { ArrowRight: 400 }],
  ['its right edge, back from beyond it', false, 500, { ArrowLeft: 400 }],
])('the arrow keys move a panel by %s', async (_, reverse, initial, widths) => {
  // Each key gets a panel of its own, so both start from `initial`.
  for (const [key, width] of Object.entries(widths)) {
    const { unmount } = mount(<Panel reverse={reverse} initial={initial} />)
    ;(edge.element() as HTMLElement).focus()
    await userEvent.keyboard(`{${key}}`)
    await expect.element(edge).toHaveAttribute('aria-valuenow', String(width))
    unmount()
  }
})

test('the edge follows the pointer, also where the pointer leaves it behind', async () => {
  const { place } = mount(
    <>
      <Panel />
      <div data-testid="far" style={{ position: 'absolute', left: 700, top: 100, width: 20, height: 20 }} />
      <div data-testid="near" style={{ position: 'absolute', left: 340, top: 100, width: 20, height: 20 }} />
    </>,
  )
  await userEvent.dragAndDrop(edge, page.getByTestId('near'))
  const width = () => place.firstElementChild?.getBoundingClientRect().width
  // Ten pixels into the target, half a pixel from where the edge was taken.
  await expect.poll(width).toBeCloseTo(349.5, 0)
  // The pointer ends at 710, far from an edge that stops at 400. The handle has captured it and
  // still hears its moves.
  await userEvent.dragAndDrop(edge, page.getByTestId('far'))
  await expect.poll(width).toBe(400)
})
