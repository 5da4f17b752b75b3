import { expect, test } from 'vitest'
import { mount } from '#renderer/mount.test-support.ts'
import '#renderer/styles/layers.css'
import { ColumnPage } from './column-page.tsx'
import { ListGroup } from './list-group.tsx'

test('a long list whose rows are higher than expected has each row where it was when it comes back', async () => {
  const rowHeights = new Map<string, number>()
  const count = 20
  const show = () => {
    const { place, unmount } = mount(
      <ColumnPage label="Rows" className="rows">
        {Array.from({ length: count }, (_, group) => `Group ${group}`).map((label) => (
          <ListGroup key={label} label={label} count={count} rowHeights={rowHeights}>
            {Array.from({ length: count }, (_, row) => `${label}, row ${row}`).map((text) => (
              <li key={text} style={{ height: 90 }}>
                {text}
              </li>
            ))}
          </ListGroup>
        ))}
      </ColumnPage>,
    )
    const list = place.firstElementChild as HTMLElement
    list.style.cssText = 'height: 400px; --row-height: 36px'
    return { list, unmount }
  }
  const frame = () => new Promise(requestAnimationFrame)
  const topRow = (list: HTMLElement) => {
    const { left, top, width } = list.getBoundingClientRect()
    return document.elementFromPoint(left + width / 2, top + 200)?.textContent
  }

  const first = show()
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
