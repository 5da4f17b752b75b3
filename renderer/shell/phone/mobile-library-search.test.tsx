/*
 * Renders the search header in its three states, closed, open and disabled, and checks which half
 * can be reached, where the focus is and what the callbacks get. The props are set by hand, so
 * neither typing nor closing changes the header by itself.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import { page, userEvent } from 'vitest/browser'
import { mount } from '#renderer/mount.test-support.ts'
import '#renderer/styles/layers.css'
import { MobileLibrarySearch } from './mobile-library-search.tsx'

beforeEach(() => page.viewport(390, 844))

test('the search field takes the place of the header’s controls and gives it back', async () => {
  const [onQuery, onClose] = [vi.fn(), vi.fn()]
  const header = (active: boolean, enabled = true) => (
    <MobileLibrarySearch query="ab" {...{ active, enabled, onQuery, onClose }}>
      <button type="button">Filter</button>
    </MobileLibrarySearch>
  )
  const { place, render } = mount(header(false))
  const control = page.getByRole('button', { name: 'Filter' })
  const field = page.getByRole('searchbox', { name: 'Search' })
  // Both halves are in the page all the time; the lookup by role passes over the one that is
  // hidden from screen readers.
  expect([control.query() !== null, field.query() !== null]).toEqual([true, false])

  render(header(true))
  expect([control.query() !== null, field.query() !== null]).toEqual([false, true])
  expect(document.activeElement).toBe(field.element())
  await userEvent.keyboard('c')
  // The typed letter is added to the given query: `ab` and `c` make `abc`.
  expect(onQuery).toHaveBeenLastCalledWith('abc')
  await userEvent.keyboard('{Escape}')
  await userEvent.click(page.getByRole('button', { name: 'Close search' }))
  // One call is from Escape and one from the button. `active` is still true after the first, so
  // the button is there to be clicked.
  expect(onClose).toHaveBeenCalledTimes(2)

  render(header(false))
  await expect.poll(() => document.activeElement).toBe(document.body)
  render(header(true, false))
  // Disabled wins over active: the children stand alone, without a wrapper or a search field.
  expect(place.innerHTML).toBe('<button type="button">Filter</button>')
})
