/*
 * Mounts the meeting editor in a real browser and measures the gap between the caret and the
 * formatting toolbar. The expected 10 pixels are the distance that the toolbar's placement asks
 * for. Checks poll because the toolbar moves only in an animation frame after the caret, a scroll
 * or a size has changed.
 */
import { expect, test, vi } from 'vitest'
import { page, userEvent } from 'vitest/browser'
import '#renderer/styles/layers.css'
import { mount } from '#renderer/mount.test-support.ts'
import { stopTimers } from '#renderer/stop-timers.test-support.ts'
import { MeetingEditor } from './meeting-editor.tsx'

const lines = Array.from({ length: 30 }, (_, index) => `Line ${index + 1}`).join('\n\n')
const toolbar = () => document.querySelector('.cursor-toolbar')
/**
 * Without a toolbar this is an empty rectangle, so a poll goes on instead of throwing.
 */
const bounds = () => toolbar()?.getBoundingClientRect() ?? new DOMRect()

function caret() {
  const { focusNode, focusOffset } = getSelection() ?? {}
  const range = document.createRange()
  range.setStart(focusNode ?? document, focusOffset ?? 0)
  return range.getBoundingClientRect()
}

test('follows the caret, stays on the screen, and hides with it', async () => {
  await page.viewport(600, 500)
  const { place } = mount(
    <div style={{ height: 300, overflow: 'auto' }}>
      <MeetingEditor draftKey="caret" value={lines} label="Notes" save={async () => {}} />
    </div>,
  )
  const area = place.firstElementChild ?? place
  await page.getByText('Line 1', { exact: true }).click()
  await userEvent.keyboard('{Home}')
  // Above is the usual side, but the first line leaves no room there, so the toolbar goes below.
  await expect.poll(() => bounds().top - caret().bottom).toBeCloseTo(10, 0)
  // Centred on the start of a line it would cross the left edge; the margin of 8 stops it.
  expect(bounds().left).toBe(8)

  await page.getByText('Line 6', { exact: true }).click()
  await expect.poll(() => caret().top - bounds().bottom).toBeCloseTo(10, 0)

  area.scrollTop = 400
  await expect.poll(() => toolbar()?.checkVisibility({ visibilityProperty: true })).toBe(false)
  area.scrollTop = 0
  await expect.poll(() => toolbar()?.checkVisibility({ visibilityProperty: true })).toBe(true)
})

test('stays at the caret when something above the text goes away', async () => {
  await page.viewport(600, 500)
  const { place } = mount(
    <div style={{ height: 400, overflow: 'auto' }}>
      <div>
        <p style={{ height: 200 }}>News</p>
        <MeetingEditor draftKey="news" value="Line 4" label="Notes" save={async () => {}} />
      </div>
    </div>,
  )
  await page.getByText('Line 4', { exact: true }).click()
  await expect.poll(() => caret().top - bounds().bottom).toBeCloseTo(10, 0)
  // Neither a scroll nor a transaction tells of this shift of 50 pixels. The inner div shrinks
  // with the paragraph, and the toolbar's size observer watches it.
  place.querySelector('p')?.style.setProperty('height', '150px')
  await expect.poll(() => caret().top - bounds().bottom).toBeCloseTo(10, 0)
})

test('covers neither the lines above nor a failure while somebody writes on at the end', async () => {
  await page.viewport(600, 500)
  stopTimers()
  const save = () => Promise.reject(new Error('No connection'))
  const { place } = mount(<MeetingEditor draftKey="end" value="" label="Notes" save={save} />)
  await userEvent.click(page.getByRole('textbox', { name: 'Notes' }))
  // The editor keeps an empty paragraph behind a list.
  await userEvent.keyboard('- First{Enter}Second')
  // Only blank text follows and this isn't the first line, so the toolbar leaves the lines above
  // free.
  await expect.poll(() => bounds().top - caret().bottom).toBeCloseTo(10, 0)
  vi.advanceTimersByTime(800)
  await expect.element(page.getByRole('alert')).toBeVisible()
  const failure = () => place.querySelector('.failed')?.getBoundingClientRect() ?? new DOMRect()
  // The failure now stands below the text, so its bottom replaces the caret's as the anchor.
  await expect.poll(() => bounds().top - failure().bottom).toBeCloseTo(10, 0)
})
