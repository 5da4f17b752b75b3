/*
 * Mounts ComingUp in a real browser, with only the calendar's answers pretended: `window.fetch`
 * hands requests for /calendar-events to `answer` and passes on the others. Events are placed by
 * hours from `midnight`, which is fixed once on loading, so a test that depends on the day sets
 * its clock relative to that before it calls `show`. `show` mounts the agenda inside an Activity,
 * and its `turn` hides it or brings it back. The tests cover paging on a phone, the narrowest row,
 * and midnight passing while the agenda is visible or hidden.
 */
import { Activity } from 'react'
import { expect, onTestFinished, test, vi } from 'vitest'
import { page, userEvent } from 'vitest/browser'
import type { CalendarEvent } from '#common/records/calendar.ts'
import '#renderer/styles/layers.css'
import { mount } from '#renderer/mount.test-support.ts'
import { preferReducedMotion, showPhone, touch } from '#renderer/phone.test-support.ts'
import { signInPage } from '#renderer/signed-in-page.test-support.ts'
import { stopTimers } from '#renderer/stop-timers.test-support.ts'

// One of these tests waits for midnight: its user stays signed in.
await signInPage({ account: 'empty', accessTokenSeconds: 3 * 86_400 })
/**
 * Imported only now: a static import would be evaluated before the sign-in above.
 */
const { ComingUp } = await import('./coming-up.tsx')
const { clearLibraryOwner } = await import('#renderer/data/library-cache.ts')

const midnight = new Date()
// Hour 24 rolls over to the next local midnight, also on a day that hasn't 24 hours.
midnight.setHours(24, 0, 0, 0)

/** What the service says of the calendar. */
let answer = () => Response.json({})
const send = window.fetch
// `answer` makes a new Response for each request, since a body can be read only once.
window.fetch = async (input, init) =>
  String(input).includes('/calendar-events') ? answer() : send(input, init)

/** So many hours after the next midnight. */
function event(title: string, hours: number, length = 1): CalendarEvent {
  // Negative hours lie before midnight: -1 with a length of 1.5 runs from 23:00 to 00:30.
  const at = (hours: number) => new Date(midnight.getTime() + hours * 3_600_000).toISOString()
  // Without a link JoinSwitch draws nothing, and the phone would have no switch to measure.
  const meetingUrl = 'https://meet.google.com/abc-defg-hij'
  return {
    id: title,
    title,
    start: at(hours),
    end: at(hours + length),
    allDay: false,
    joinEnabled: true,
    meetingUrl,
  }
}

async function show(items: CalendarEvent[]) {
  await clearLibraryOwner('')
  answer = () => Response.json({ connected: true, items })
  const view = (mode: 'visible' | 'hidden') => (
    <Activity mode={mode}>
      <ComingUp meetings={[]} open={() => {}} openEvent={() => {}} />
    </Activity>
  )
  const { place, render } = mount(view('visible'))
  return { place, turn: (mode: 'visible' | 'hidden') => render(view(mode)) }
}

/**
 * On a phone every page is in the document, and those off screen are inert. Leaving these out
 * gives the titles of the current page.
 */
const titles = (place: Element) =>
  [...place.querySelectorAll('.agenda-event .title')]
    .filter((title) => !title.closest('[inert]'))
    .map(({ textContent }) => textContent)

test('on a phone a swipe or an arrow turns to the next page', async () => {
  // That midnight may pass before the page is drawn.
  stopTimers({ toFake: ['Date'], now: midnight.getTime() - 3_600_000 })
  await showPhone()
  await preferReducedMotion()
  // One event at each noon, from tomorrow on. It is 23:00, so today is the first page's empty day,
  // and only two titles are expected there.
  const week = Array.from({ length: 9 }, (_, day) => event(`Day ${day + 1}`, 24 * day + 12))
  const { place } = await show(week)
  const shows = (...expected: string[]) => expect.poll(() => titles(place)).toEqual(expected)
  await shows('Day 1', 'Day 2')

  const strip = place.querySelector('.agenda-pager')?.getBoundingClientRect()
  const y = (strip?.top ?? 0) + 40
  await touch.drag([340, y], [62, y])
  // Lifted at rest: a pretended finger would throw the strip faster than any real one.
  await new Promise((done) => setTimeout(done, 100))
  // After the rest this moves only 2 pixels, so the finger's whole way of 280 pixels turns the
  // page, not its speed.
  await touch.move([60, y])
  await touch.lift()
  await shows('Day 3', 'Day 4', 'Day 5')

  const next = page.getByRole('button', { name: 'More upcoming meetings' })
  const previous = page.getByRole('button', { name: 'Previous meetings' })
  await next.click()
  await shows('Day 6', 'Day 7', 'Day 8')
  await previous.click()
  await previous.click()
  await shows('Day 1', 'Day 2')
  await expect.element(previous).toBeDisabled()
  // The second click may come while the strip still moves, and must count too: from the first page
  // to the third.
  await userEvent.dblClick(next)
  await shows('Day 6', 'Day 7', 'Day 8')
})

test('the smallest phone shows an event’s whole time beside its switch', async () => {
  await showPhone()
  await page.viewport(320, 568)
  const { place } = await show([event('Stand-up with the shop team', 34)])
  await expect.poll(() => titles(place)).toHaveLength(1)
  const time = place.querySelector('.agenda-event .time') as Element
  // What is longer would be cut off.
  expect(time.scrollWidth).toBeLessThanOrEqual(time.clientWidth)
  const control = page.getByRole('switch').element().getBoundingClientRect()
  expect(time.getBoundingClientRect().right).toBeLessThan(control.left)
})

test('at midnight the days move on, also while the calendar can’t be read', async () => {
  await page.viewport(1280, 840)
  // `setTimeout` stays real. The clock stands at 23:59:30.
  vi.useFakeTimers({ toFake: ['Date', 'setInterval', 'clearInterval'], now: midnight.getTime() - 30_000 })
  onTestFinished(() => void vi.useRealTimers())
  const { place } = await show([event('Late shift', -1, 1.5), event('Breakfast', 8), event('Market', 34)])
  const shows = (...expected: string[]) => expect.poll(() => titles(place)).toEqual(expected)
  await shows('Late shift', 'Breakfast', 'Market')

  // From here on each reading fails. The new day's blocks have new keys and no data, so the titles
  // can only come from the days remembered before.
  answer = () => Response.json({ detail: 'Closed at night' }, { status: 503 })
  vi.advanceTimersByTime(60_000)
  await expect.poll(() => place.querySelector('[role=alert]')?.textContent).toContain('Closed at night')
  await shows('Late shift', 'Breakfast', 'Market')
  expect(place.querySelector('.today .title')?.textContent).toBe('Breakfast')
  // Now it is 00:31:00 at the latest count of the pretended clock, past the late shift's end at
  // 00:30.
  vi.advanceTimersByTime(30 * 60_000)
  await shows('Breakfast', 'Market')
})

test('an agenda that was hidden over midnight comes back with the new day', async () => {
  await page.viewport(1280, 840)
  stopTimers({ toFake: ['Date', 'setInterval', 'clearInterval'], now: midnight.getTime() - 3_600_000 })
  const { place, turn } = await show([event('Late shift', -1), event('Breakfast', 8)])
  const today = () => place.querySelector('.today .title')?.textContent
  await expect.poll(today).toBe('Late shift')
  turn('hidden')
  // This moves the date without firing any interval, so the agenda has to notice the new day as it
  // becomes visible.
  vi.setSystemTime(midnight.getTime() + 3_600_000)
  turn('visible')
  await expect.poll(today).toBe('Breakfast')
})
