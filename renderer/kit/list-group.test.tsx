/*
 * Checks in the browser's real layout that groups of rows keep their place and length while those
 * far from view are not drawn. Both tests mount a column page, give it a fixed height and an
 * expected row height through its style, and then wait for frames, because the browser decides
 * while rendering which groups are near.
 */
import { use } from 'react'
import { expect, test } from 'vitest'
import { mount } from '#renderer/mount.test-support.ts'
import '#renderer/styles/layers.css'
import { ColumnPage } from './column-page.tsx'
import { ListGroup, NearView } from './list-group.tsx'

const frame = () => new Promise(requestAnimationFrame)
const Row = () => <li style={{ height: 30 }}>{use(NearView) ? 'near' : 'far'}</li>

test('a long list whose rows are higher than expected has each row where it was when it comes back', async () => {
  // Outlives the first mount, so the second one starts with the heights that the first one
  // measured.
  const rowHeights = new Map<string, number>()
  const count = 20
  const show = () => {
    const { place, unmount } = mount(
      <ColumnPage label="Rows" className="rows">
        <div className="list-groups">
          {Array.from({ length: count }, (_, group) => `Group ${group}`).map((label) => (
            <ListGroup key={label} label={label} count={count} rowHeights={rowHeights}>
              {Array.from({ length: count }, (_, row) => `${label}, row ${row}`).map((text) => (
                <li key={text} style={{ height: 90 }}>
                  {text}
                </li>
              ))}
            </ListGroup>
          ))}
        </div>
      </ColumnPage>,
    )
    const list = place.firstElementChild as HTMLElement
    // The rows are really 90 px high, so an unseen group of 20 is taken for 720 px instead of
    // 1,800.
    list.style.cssText = 'height: 400px; --row-height: 36px'
    return { list, unmount }
  }
  const topRow = (list: HTMLElement) => {
    const { left, top, width } = list.getBoundingClientRect()
    return document.elementFromPoint(left + width / 2, top + 200)?.textContent
  }

  const first = show()
  // Small steps with a frame after each let the groups on the way be drawn and measured; a single
  // jump of 18,000 px would pass them by.
  for (let step = 0; step < 60; step += 1) {
    first.list.scrollBy(0, 300)
    await frame()
  }
  const [position, row] = [first.list.scrollTop, topRow(first.list)]
  expect(row).toMatch(/^Group 9, row \d+$/)
  first.unmount()

  const { list } = show()
  list.scrollTop = position
  await frame()
  await frame()
  expect(topRow(list)).toBe(row)
})

test('a list that grows out of sight has its true length, and its rows learn when they come near', async () => {
  const show = (count: number) => (
    <ColumnPage label="Rows" className="rows">
      <div className="list-groups">
        {['Today', 'May', 'April'].map((label) => (
          <ListGroup key={label} label={label} count={count} startsFar={label !== 'Today'}>
            {Array.from({ length: count }, (_, row) => (
              // biome-ignore lint/suspicious/noArrayIndexKey: they never move.
              <Row key={row} />
            ))}
          </ListGroup>
        ))}
      </div>
    </ColumnPage>
  )
  const { place, render } = mount(show(100))
  const list = place.firstElementChild as HTMLElement
  list.style.cssText = 'height: 400px; --row-height: 30px'
  // The first row speaks for its whole group, since the rows of a group share one context value.
  const rows = () => [...list.querySelectorAll('ul')].map((group) => group.firstElementChild?.textContent)

  await frame()
  await frame()
  const length = list.scrollHeight
  render(show(200))
  await frame()
  await frame()
  // Today grows by rows that are drawn, the other two by their estimate. Both come to 100 * 30 =
  // 3,000 px because the expected height equals the real one here.
  expect(list.scrollHeight - length).toBe(3 * 100 * 30)
  expect(rows()).toEqual(['near', 'far', 'far'])
  list.scrollTop = list.scrollHeight
  // May was jumped over and stays far, while Today remains "near" though it is out of sight again.
  await expect.poll(rows).toEqual(['near', 'far', 'near'])
})
