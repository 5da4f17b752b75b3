/*
 * Checks in a real browser what becomes of a part of the page whose code comes late, never comes,
 * or fails while it is drawn. Each test gives `codeOnDemand` a loader of its own, mounts
 * `OnDemand` with it, and presses the alert's buttons as a user would. The silenced console is
 * shared, so its log is emptied before each test.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import { page, userEvent } from 'vitest/browser'
import { startAfresh } from '#renderer/data/start-afresh.ts'
import { mount } from '#renderer/mount.test-support.ts'
import { codeOnDemand, OnDemand } from './on-demand.tsx'
import { WayOut } from './way-out.tsx'

vi.mock(import('#renderer/data/start-afresh.ts'), () => ({ startAfresh: vi.fn() }))

const failure = page.getByRole('alert')
const retry = failure.getByRole('button', { name: 'Try again' })
const logged = vi.spyOn(console, 'error').mockReturnValue()

beforeEach(() => void logged.mockClear())

test('a part whose code can’t be fetched says so, leaves the rest alone, and can be tried again', async () => {
  const offline = new TypeError('Failed to fetch dynamically imported module')
  // Only the first call rejects. `fetch` keeps nothing of a failed load, so the retry calls `load`
  // again and gets the module.
  const load = vi.fn(async () => ({ name: 'Files' })).mockRejectedValueOnce(offline)
  const code = codeOnDemand(load)
  const files = (
    <OnDemand code={code} waiting="Loading">
      {({ name }) => <p>{name}</p>}
    </OnDemand>
  )
  const { place } = mount(<section>Details: {files}</section>)
  expect(place.textContent).toBe('Details: Loading')

  await expect.element(failure.getByText('Something went wrong. Please try again.')).toBeVisible()
  expect(place.textContent).toMatch(/^Details: /)
  expect(logged.mock.calls.flat()).toContain(offline)

  await userEvent.click(retry)
  await expect.poll(() => place.textContent).toBe('Details: Files')
  // Fetched once, it shows at once.
  expect(mount(files).place.textContent).toBe('Files')
})

test('a dialog whose code can’t be fetched is left by its button or the browser’s Back', async () => {
  const code = codeOnDemand(() => Promise.reject<object>(new TypeError('Failed to fetch')))
  const close = vi.fn()
  mount(
    <OnDemand code={code} wayOut={<WayOut onClose={close} />}>
      {() => null}
    </OnDemand>,
  )
  await userEvent.click(failure.getByRole('button', { name: 'Close' }))
  expect(close).toHaveBeenCalledOnce()
  // The mocked `close` removes nothing, so the way out is still there for a second use.
  // `history.back()` takes effect later, hence the poll.
  history.back()
  await expect.poll(() => close.mock.calls.length).toBe(2)
})

test('a part that can’t be drawn is drawn anew when asked, and the page starts afresh if that fails, too', async () => {
  const error = new Error('No such bar')
  const draw = vi.fn(({ name }: { name: string }) => <p>{name}</p>)
  // Throws on every call until it is replaced below: React may render again by itself before an
  // error reaches the boundary, and a single throw could be lost in that.
  draw.mockImplementation(() => {
    throw error
  })
  const code = codeOnDemand(async () => ({ name: 'Chart' }))
  // With the code fetched beforehand, only the drawing can fail.
  await code.fetch()
  const { place } = mount(<OnDemand code={code}>{draw}</OnDemand>)
  await expect.element(retry).toBeVisible()
  expect(startAfresh).not.toHaveBeenCalled()
  await userEvent.click(retry)
  await expect.element(retry).toBeVisible()
  expect(startAfresh).toHaveBeenCalledOnce()
  expect(logged.mock.calls.flat()).toContain(error)
  draw.mockImplementation(({ name }) => <p>{name}</p>)
  await userEvent.click(retry)
  expect(place.textContent).toBe('Chart')
})
