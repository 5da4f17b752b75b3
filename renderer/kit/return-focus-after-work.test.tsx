/*
 * Takes the focus away as finished work does, by disabling a control or removing it, and checks
 * where `returnFocusAfterWork` puts it. Each test starts the listening, focuses something and
 * renders the page in its next state. The focus comes back from an observer or in a later frame,
 * so the tests poll for it or wait a frame. `end` stops the listening, which is on the whole
 * window and would otherwise reach into the next test.
 */
import type { ReactNode } from 'react'
import { createPortal } from 'react-dom'
import { expect, test } from 'vitest'
import { page, userEvent } from 'vitest/browser'
import { mount } from '#renderer/mount.test-support.ts'
import { returnFocusAfterWork } from './return-focus-after-work.ts'

test('a control that was disabled while it worked has the focus again, unless the user went on', async () => {
  const end = returnFocusAfterWork()
  const buttons = (isBusy: boolean) => (
    <>
      <button type="button" disabled={isBusy}>
        Save
      </button>
      <button type="button">Other</button>
    </>
  )
  const { render } = mount(buttons(false))
  const save = page.getByText('Save').element() as HTMLElement
  const other = page.getByText('Other').element()
  save.focus()
  render(buttons(true))
  // The browser drops the focus of a disabled button. Only a page without focus is given it back.
  await expect.poll(() => document.activeElement).toBe(document.body)
  render(buttons(false))
  await expect.poll(() => document.activeElement).toBe(save)

  render(buttons(true))
  // The press makes it forget Save, so enabling Save again moves nothing.
  await userEvent.click(other)
  render(buttons(false))
  await new Promise(requestAnimationFrame)
  expect(document.activeElement).toBe(other)
  end()
})

test('a row that goes leaves the focus to the next one, also of another list, and the last one to that before', async () => {
  const end = returnFocusAfterWork()
  // A list is keyed by its first row, so Tuesday's stays the same element when Monday's goes.
  const days = (...lists: string[][]) => (
    <main>
      {lists.map((rows) => (
        <ul key={rows[0]}>
          {rows.map((name) => (
            <li key={name}>
              <button type="button">{name}</button>
            </li>
          ))}
        </ul>
      ))}
    </main>
  )
  const focused = () => document.activeElement?.textContent
  const { render } = mount(days(['Monday'], ['Tuesday', 'Dinner']))
  ;(page.getByText('Monday').element() as HTMLElement).focus()
  render(days(['Tuesday', 'Dinner']))
  await expect.poll(focused).toBe('Tuesday')
  ;(page.getByText('Dinner').element() as HTMLElement).focus()
  // Dinner has no row after it, so the one before is taken.
  render(days(['Tuesday']))
  await expect.poll(focused).toBe('Tuesday')
  end()
})

test('a row that goes with what was chosen in its popover, or with its date, leaves the focus to the next', async () => {
  const end = returnFocusAfterWork()
  // The popover is portalled to the body, outside its row. The row is found through the opener
  // instead, by its `aria-expanded`.
  const rows = (...names: string[]) => (
    <main>
      <ul>
        {names.map((name) => (
          <li key={name}>
            <button type="button" aria-haspopup="dialog" aria-expanded={name === 'Call Aiko'}>
              {name}
            </button>
            <input type="date" aria-label={`Date of ${name}`} />
            {name === 'Call Aiko' &&
              createPortal(
                <div role="dialog">
                  <input type="search" aria-label="People" />
                </div>,
                document.body,
              )}
          </li>
        ))}
      </ul>
    </main>
  )
  const { render } = mount(rows('Call Aiko', 'Book a room', 'Ask Mira'))
  const focused = () => document.activeElement?.textContent
  ;(page.getByLabelText('People').element() as HTMLElement).focus()
  render(rows('Book a room', 'Ask Mira'))
  await expect.poll(focused).toBe('Book a room')
  ;(page.getByLabelText('Date of Book a room').element() as HTMLElement).focus()
  // After a plain text field the focus would go nowhere, but a date field passes it on.
  render(rows('Ask Mira'))
  await expect.poll(focused).toBe('Ask Mira')
  end()
})

test('a choice that leaves its row in place gives the focus back to what opened it', async () => {
  const end = returnFocusAfterWork()
  const rows = (isOpen: boolean, isBusy = false) => (
    <main>
      <ul>
        <li>
          <button type="button" aria-haspopup="dialog" aria-expanded={isOpen} disabled={isBusy}>
            Mira
          </button>
        </li>
        <li>
          <button type="button">Aiko</button>
        </li>
      </ul>
      {isOpen && (
        <div role="dialog">
          <button type="button">Select</button>
        </div>
      )}
    </main>
  )
  const { render } = mount(rows(true))
  ;(page.getByText('Select').element() as HTMLElement).focus()
  // Select goes while its opener is disabled. The opener is remembered all the same, and the focus
  // waits for it instead of going to Aiko.
  render(rows(false, true))
  await new Promise(requestAnimationFrame)
  render(rows(false))
  await expect.poll(() => document.activeElement?.textContent).toBe('Mira')
  end()
})

test('what has gone meanwhile leaves the focus to what stands next to it, and not to what does harm', async () => {
  const end = returnFocusAfterWork()
  // Remove comes first in the row but is destructive, so it is passed over for Open. Close stands
  // further out and is looked at later.
  const row = (content: ReactNode, isBusy = false) => (
    <div role="dialog">
      <button type="button">Close</button>
      <ul>
        <li>
          <button type="button" className="destructive">
            Remove
          </button>
          <button type="button" disabled={isBusy}>
            Open
          </button>
          {content}
        </li>
      </ul>
    </div>
  )
  const add = (isBusy: boolean) => (
    <button type="button" disabled={isBusy}>
      Add
    </button>
  )
  const { render } = mount(row(add(false)))
  const focused = () => document.activeElement?.textContent
  // Add goes once after it was disabled, and once straight from having the focus.
  for (const isBusy of [true, false]) {
    const button = page.getByText('Add').element() as HTMLElement
    button.focus()
    render(row(add(isBusy)))
    if (isBusy) await expect.poll(() => document.activeElement).toBe(document.body)
    // Open is disabled when Add goes, so the focus has to wait until it is enabled.
    render(row('Added', true))
    await new Promise(requestAnimationFrame)
    render(row('Added'))
    await expect.poll(focused).toBe('Open')
    render(row(add(false)))
  }
  end()
})
