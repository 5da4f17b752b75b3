import { useRef, useState } from 'react'
import { expect, test } from 'vitest'
import { page, userEvent } from 'vitest/browser'
import { mount } from '#renderer/mount.test-support.ts'
import { showPhone } from '#renderer/phone.test-support.ts'
import { Dialog } from './dialog.tsx'
import { Popover } from './popover.tsx'

const named = (name: string) => page.getByText(name, { exact: true }).element() as HTMLElement

function Choices() {
  const opener = useRef<HTMLButtonElement>(null)
  const [isOpen, setOpen] = useState(false)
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
  named('Last').focus()
  await userEvent.tab()
  expect(document.activeElement).toBe(named('First'))
  await userEvent.tab({ shift: true })
  await userEvent.keyboard('k')
  await expect.element(page.getByText('Last')).not.toBeInTheDocument()
  await userEvent.keyboard('{Escape}')
  await expect.poll(() => document.activeElement).toBe(named('Choose'))
})

test('a phone’s Back closes a popover, and nothing else', async () => {
  await showPhone()
  mount(<Choices />)
  await userEvent.click(named('Choose'))
  await expect.poll(() => history.state?.screens).toBe(1)
  history.back()
  await expect.element(page.getByText('Last')).not.toBeInTheDocument()
  expect(document.activeElement).toBe(named('Choose'))
})
