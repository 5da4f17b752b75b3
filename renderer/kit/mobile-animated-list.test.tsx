/*
 * Checks how a list moves its items when it is rendered again with other names, and when it must
 * not. The tests mount a list, render a changed one in the same place, and read positions from the
 * page at once, midway or after the animations have finished. The last test is about the header of
 * a sheet instead, whose buttons must not shift with its labels.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import { page } from 'vitest/browser'
import { mount } from '#renderer/mount.test-support.ts'
import { preferReducedMotion } from '#renderer/phone.test-support.ts'
import '#renderer/styles/layers.css'
import { MobileAnimatedList } from './mobile-animated-list.tsx'
import { MobileSheetHeader } from './phone/mobile-sheet-header.tsx'

/**
 * The names are the keys, and the list compares keys to tell whether anything changed, so names
 * must be unique within a list.
 */
function list(names: string[], options: { allSizes?: boolean; enabled?: boolean } = {}) {
  return (
    <MobileAnimatedList as="ul" aria-label="Names" {...options}>
      {names.map((name) => (
        <li key={name}>
          <button type="button">{name}</button>
        </li>
      ))}
    </MobileAnimatedList>
  )
}

// Gives each test a phone's width, also after one that has widened the window.
beforeEach(() => page.viewport(390, 844))

test('an item that left is still seen for a moment, but can’t be used', async () => {
  const { place, render } = mount(list(['Aiko', 'Jonas', 'Mira']))
  render(list(['Aiko', 'Mira', 'Priya']))
  const leaving = () => [...place.querySelectorAll('li')].find((item) => item.textContent === 'Jonas')
  // React has already dropped Jonas from the children, so an item found now is the one kept for
  // the way out.
  await expect.poll(leaving).toBeDefined()
  await expect.poll(() => [leaving()?.inert, leaving()?.ariaHidden]).toEqual([true, 'true'])
  const [effect] = leaving()?.getAnimations() ?? []
  expect(effect?.effect?.getTiming()).toMatchObject({
    duration: 300,
    easing: 'cubic-bezier(0.22, 1, 0.36, 1)',
  })
  await expect.poll(leaving).toBeUndefined()
  // The newcomer is in its place and nothing of the one who left remains.
  expect(place.textContent).toBe('AikoMiraPriya')
})

test('items slide from where they stood, also when they are moved again on their way', async () => {
  const { place, render } = mount(list(['Aiko', 'Jonas', 'Mira']))
  const top = (name: string) =>
    [...place.querySelectorAll('li')].find((item) => item.textContent === name)?.getBoundingClientRect().top
  const [first, , last] = ['Aiko', 'Jonas', 'Mira'].map(top)
  render(list(['Mira', 'Aiko', 'Jonas']))
  // Read right after rendering, without a frame between: the order in the document is new, but
  // Mira still appears at the bottom and Aiko at the top.
  expect([top('Mira'), top('Aiko')]).toEqual([last, first])
  const mira = [...place.querySelectorAll('li')].find((item) => item.textContent === 'Mira')
  // Setting the clock by hand stops Mira partway, however fast the machine is.
  for (const animation of mira?.getAnimations() ?? []) animation.currentTime = 60
  const onTheWay = top('Mira')
  expect(onTheWay).toBeLessThan(last ?? 0)
  expect(onTheWay).toBeGreaterThan(first ?? 0)
  render(list(['Aiko', 'Jonas', 'Mira']))
  // The second move has to start from where Mira is seen, not from the place that the first one
  // was heading for.
  expect(top('Mira')).toBeCloseTo(onTheWay ?? 0, 1)
  await Promise.all(place.getAnimations({ subtree: true }).map(({ finished }) => finished))
  // The first reading skipped the place of Jonas, so any number will do for it.
  expect(['Aiko', 'Jonas', 'Mira'].map(top)).toEqual([first, expect.any(Number), last])
})

test('what stands below follows, and what one reads stays where it is', async () => {
  const names = Array.from({ length: 60 }, (_, index) => `Person ${index}`)
  const show = (names: string[]) => (
    <div style={{ height: 200, overflowY: 'auto' }}>
      {list(names)}
      <p>All of them</p>
    </div>
  )
  const { place, render } = mount(show(names))
  // Within this test `page` is the scrolling box, not the browser page that is imported above.
  const page = place.firstElementChild as HTMLElement
  const top = (text: string) =>
    [...place.querySelectorAll('li, p')]
      .find((element) => element.textContent === text)
      ?.getBoundingClientRect().top
  // After the last animation one more frame passes, so that what its end brings about can reach
  // the layout.
  const settled = async () => {
    await Promise.all(place.getAnimations({ subtree: true }).map(({ finished }) => finished))
    await new Promise(requestAnimationFrame)
  }

  page.scrollTop = 600
  await new Promise(requestAnimationFrame)
  // The first person more than 50 px below the upper edge of the box stands for what is being
  // read.
  const read = names.find((name) => (top(name) ?? 0) > page.getBoundingClientRect().top + 50) ?? ''
  const before = top(read)
  render(show(['Aiko', ...names]))
  // Aiko came in above the view. The row must hold its place at once, within half a pixel, and
  // after the animation within one.
  expect(top(read)).toBeCloseTo(before ?? 0, 0)
  await settled()
  expect(Math.abs((top(read) ?? 0) - (before ?? 0))).toBeLessThanOrEqual(1)

  page.scrollTop = 0
  render(show(['Aiko', 'Jonas']))
  await settled()
  const below = top('All of them') ?? 0
  render(show(['Aiko']))
  // The paragraph is no item of the list, yet it must not jump when Jonas goes: it first stays put
  // and has moved up only once all is settled.
  expect(top('All of them')).toBe(below)
  await settled()
  expect(top('All of them')).toBeLessThan(below)
})

// The columns are the window's width, the list's options, whether reduced motion is preferred, and
// whether items move. 760 and 761 are the two sides of the phone layout's limit, and reduced
// motion wins even over `allSizes`.
test.each([
  ['on the phone', 760, {}, false, true],
  ['not in a wide window', 761, {}, false, false],
  ['in a wide window when asked to', 1280, { allSizes: true }, false, true],
  ['not when turned off', 390, { enabled: false }, false, false],
  ['not with reduced motion', 390, { allSizes: true }, true, false],
])('a list moves its items: %s', async (_, width, options, reduced, moves) => {
  await page.viewport(width, 844)
  if (reduced) await preferReducedMotion()
  const { place, render } = mount(list(['Aiko', 'Jonas'], options))
  render(list(['Aiko'], options))
  await new Promise(requestAnimationFrame)
  // Where the list animates, Jonas is still in the document one frame later, which makes two
  // items; otherwise he is gone at once.
  expect(place.querySelectorAll('li').length).toBe(moves ? 2 : 1)
})

test('a sheet’s header keeps its buttons at the edges, also without a title, and its next step in colour', async () => {
  const { place, render } = mount(
    <MobileSheetHeader title="Assignee" confirmLabel="Save" onClose={vi.fn()} onConfirm={vi.fn()} />,
  )
  // The outer edges of both buttons: the left of the first and the right of the second.
  const edges = () => {
    const boxes = [...place.querySelectorAll('button')].map((button) => button.getBoundingClientRect())
    return [boxes[0]?.left, boxes[1]?.right]
  }
  const withTitle = edges()
  await expect.element(page.getByRole('button', { name: 'Close' })).toBeVisible()
  const save = page.getByRole('button', { name: 'Save' })
  // Computed styles are live, so the colour is taken out as a string before the pointer arrives.
  const { backgroundColor } = getComputedStyle(save.element())
  await save.hover()
  // A colour still in transition could pass for unchanged, so transitions have to end first.
  await Promise.all(place.getAnimations({ subtree: true }).map(({ finished }) => finished))
  expect(getComputedStyle(save.element()).backgroundColor).toBe(backgroundColor)
  render(
    <MobileSheetHeader
      backLabel="Back to people"
      confirmLabel="Save"
      onClose={vi.fn()}
      onConfirm={vi.fn()}
    />,
  )
  expect(edges()).toEqual(withTitle)
  await expect.element(page.getByRole('button', { name: 'Back to people' })).toBeVisible()
})
