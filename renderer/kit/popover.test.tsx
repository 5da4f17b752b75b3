/*
 * Checks that a popover keeps Tab inside, closes when a dialog takes the focus or the user goes
 * Back, and leaves a search in it where it can be used. `Choices` and `Search` hold the open state
 * that their popover ends through `onClose`. `see` imitates a phone's keyboard by overriding what
 * the browser says of its visual viewport.
 */
import { useRef, useState } from 'react'
import { expect, onTestFinished, test } from 'vitest'
import { page, userEvent } from 'vitest/browser'
import { mount } from '#renderer/mount.test-support.ts'
import { showPhone } from '#renderer/phone.test-support.ts'
import { Dialog } from './dialog.tsx'
import { Popover } from './popover.tsx'
import { SearchBox } from './search-box.tsx'
import '#renderer/styles/layers.css'

const named = (name: string) => page.getByText(name, { exact: true }).element() as HTMLElement

function Choices() {
  const opener = useRef<HTMLButtonElement>(null)
  const [isOpen, setOpen] = useState(false)
  // This state lives outside the popover, so the dialog stays when the popover closes.
  const [hasDialog, setDialog] = useState(false)
  return (
    <>
      <button
        ref={opener}
        type="button"
        aria-haspopup="dialog"
        aria-expanded={isOpen}
        onClick={() => setOpen(true)}
      >
        Choose
      </button>
      {isOpen && (
        <Popover opener={opener} onClose={() => setOpen(false)}>
          <button type="button">First</button>
          <button type="button" onKeyDown={({ key }) => key === 'k' && setDialog(true)}>
            Last
          </button>
        </Popover>
      )}
      {hasDialog && <Dialog title="Search" onClose={() => setDialog(false)} />}
    </>
  )
}

test('Tab stays in a popover; one that loses the focus to a dialog closes, and its opener is gone back to', async () => {
  mount(<Choices />)
  await userEvent.click(named('Choose'))
  // From the last control, Tab has to go round to the first.
  named('Last').focus()
  await userEvent.tab()
  expect(document.activeElement).toBe(named('First'))
  // This leads back to the last control, whose key handler opens the dialog.
  await userEvent.tab({ shift: true })
  await userEvent.keyboard('k')
  await expect.element(page.getByText('Last')).not.toBeInTheDocument()
  // The control that had the focus before the dialog went with the popover, so the focus has to
  // reach the opener instead.
  await userEvent.keyboard('{Escape}')
  await expect.poll(() => document.activeElement).toBe(named('Choose'))
})

test('a phone’s Back closes a popover, and nothing else', async () => {
  await showPhone()
  mount(<Choices />)
  await userEvent.click(named('Choose'))
  // The popover's history entry has to be there before Back can take it away.
  await expect.poll(() => history.state?.screens).toBe(1)
  history.back()
  await expect.element(page.getByText('Last')).not.toBeInTheDocument()
  expect(document.activeElement).toBe(named('Choose'))
})

/**
 * The opener sits at the window's bottom edge, so the popover has its room above. Typing takes 200
 * pixels of list away.
 */
function Search() {
  const opener = useRef<HTMLButtonElement>(null)
  const [query, setQuery] = useState('')
  const [isOpen, setOpen] = useState(false)
  return (
    <>
      <button
        ref={opener}
        type="button"
        style={{ position: 'fixed', bottom: 0 }}
        onClick={() => setOpen(true)}
      >
        Choose
      </button>
      {isOpen && (
        <Popover opener={opener} onClose={() => setOpen(false)}>
          <SearchBox label="Search" value={query} onChange={(event) => setQuery(event.target.value)} />
          <div className="options">{!query && <p style={{ height: 200 }}>Everybody</p>}</div>
        </Popover>
      )}
    </>
  )
}

test('a search above its opener stays where it is while less and less is found', async () => {
  mount(<Search />)
  await userEvent.click(named('Choose'))
  const search = page.getByRole('searchbox')
  const { top } = search.element().getBoundingClientRect()
  await search.fill('x')
  await expect.element(page.getByText('Everybody')).not.toBeInTheDocument()
  // If the popover kept its lower edge beside the opener, the field would have come down as the
  // list got shorter.
  expect(search.element().getBoundingClientRect().top).toBe(top)
})

/** What a phone's keyboard, or zooming in, leaves to be seen of the page. */
function see(shown: { height?: number; offsetTop?: number; scale?: number }, change = 'resize') {
  // An own property hides the real value and holds for later calls in the same test, until it is
  // deleted at the end.
  for (const [name, value] of Object.entries(shown)) {
    Object.defineProperty(visualViewport, name, { configurable: true, value })
    onTestFinished(() => void Reflect.deleteProperty(visualViewport ?? {}, name))
  }
  visualViewport?.dispatchEvent(new Event(change))
}

test('a phone’s keyboard that comes up over the opener covers neither the search nor the list, and zooming in moves nothing', async () => {
  await showPhone()
  mount(<Search />)
  await userEvent.click(named('Choose'))
  const popover = named('Everybody').closest('.popover')
  see({ height: 200 })
  expect(popover?.getBoundingClientRect()).toMatchObject({ top: 16, bottom: 184 })
  // An iPhone then moves what is seen, to show the field.
  see({ offsetTop: 100 }, 'scroll')
  // The height of 200 still holds, so 100 to 300 is seen, less 16 at either end.
  expect(popover?.getBoundingClientRect()).toMatchObject({ top: 116, bottom: 284 })
  // Taken for a keyboard, this would leave only 116 to 184.
  see({ height: 100, scale: 2 })
  expect(popover?.getBoundingClientRect()).toMatchObject({ top: 116, bottom: 284 })
})
