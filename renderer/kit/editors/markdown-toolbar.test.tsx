/*
 * Checks the width arithmetic on its own first, then the whole editor in a browser with its
 * toolbar fixed. The editor tests work by clicks and keys, save with Ctrl+S and compare the
 * markdown that arrives in `saved`. The width given to `open` decides which buttons stand in the
 * bar and which wait in the menu.
 */
import { expect, onTestFinished, test, vi } from 'vitest'
import { page, userEvent } from 'vitest/browser'
import '#renderer/styles/layers.css'
import { mount } from '#renderer/mount.test-support.ts'
import { calculateVisibleItems, getToolbarItems, shouldShowDividerBefore } from './markdown-toolbar-items.ts'
import { MeetingEditor } from './meeting-editor.tsx'

// 15 buttons of 36, the text format of 132, 6 dividers of 13, and 40 kept for the others.
const everything = 14 * 36 + 132 + 6 * 13 + 40

// One pixel too few costs the last item, `table`. At 76 pixels `undo` just fits beside the menu
// button, at 75 nothing does.
test.each([
  [everything, 21],
  [everything - 1, 20],
  [40 + 36, 1],
  [40 + 35, 0],
  [Number.POSITIVE_INFINITY, 21],
])('a bar of %d pixels shows %d items', (width, count) => {
  expect(calculateVisibleItems(getToolbarItems(false), width)).toBe(count)
})

test('the menu parts its entries where a group ended between them', () => {
  expect(shouldShowDividerBefore(0, undefined)).toBe(false)
  expect(shouldShowDividerBefore(6, 5)).toBe(false)
  expect(shouldShowDividerBefore(11, 9)).toBe(true)
})

/**
 * A new key for each editor keeps it from finding the draft of an earlier test.
 */
let count = 0
function open(value: string, width = 900) {
  const saved: string[] = []
  const save = async (text: string) => void saved.push(text)
  mount(
    <div style={{ width }}>
      <MeetingEditor
        draftKey={`document ${count++}`}
        value={value}
        label="Plan"
        toolbar="fixed"
        save={save}
      />
    </div>,
  )
  // The shortcut goes to whatever has the focus, so the editor must have it when `save` is called.
  return { saved, save: () => userEvent.keyboard('{Control>}s{/Control}') }
}

const text = page.getByRole('textbox', { name: 'Plan' })
const button = (name: string) => page.getByRole('button', { name, exact: true })

test('what does not fit waits in the menu, table commands first', async () => {
  await page.viewport(1000, 700)
  // The 754 pixels needed outside a table fit into 770. Inside one, a separator and five buttons
  // add 193, and the menu is needed.
  const { saved, save } = open('One\n\n| a | b |\n| --- | --- |\n| c | d |', 770)
  await expect.element(button('Insert table')).toBeVisible()
  expect(button('More options').elements()).toEqual([])

  await page.getByText('c', { exact: true }).click()
  await button('More options').click()
  await button('Delete Row').click()
  // The caret is still in the table, as the menu button that is clicked next shows. The entry is
  // missing because choosing a command has closed the menu.
  expect(button('Delete Table').elements()).toEqual([])
  await button('More options').click()
  await userEvent.keyboard('{Escape}')
  expect(button('Delete Table').elements()).toEqual([])
  await save()
  expect(saved).toEqual(['One\n\n| a   | b   |\n| --- | --- |'])
})

test('undo leaves the menu open, and a heading chosen twice is text again', async () => {
  // Even `undo` would need 76 pixels, so at 60 every command is in the menu.
  open('One', 60)
  await text.click()
  await button('More options').click()
  await expect.element(button('Undo')).toBeDisabled()
  await button('Heading 2').click()
  await expect.element(text.getByRole('heading', { level: 2 })).toBeVisible()
  await button('More options').click()
  await button('Heading 2').click()
  expect(text.getByRole('heading').elements()).toEqual([])
  await button('More options').click()
  await button('Undo').click()
  await expect.element(button('Undo')).toBeVisible()
})

test('links what is selected, changes a whole link, and writes an address down', async () => {
  await page.viewport(1000, 700)
  const { saved, save } = open('See plan')
  const linkButton = button('Insert link (Ctrl+K)')
  const address = page.getByRole('textbox', { name: 'Link URL' })
  // The position matters: the double click has to hit the word `plan` and select it.
  await page.getByText('See plan').dblClick({ position: { x: 45, y: 10 } })
  await linkButton.click()
  await expect.element(address).toHaveFocus()
  await userEvent.keyboard(' example.com/a {Enter}')
  await save()
  // The spaces around the address are gone, and it has been given a scheme.
  expect(saved.at(-1)).toBe('See [plan](https://example.com/a)')

  // The arrows leave just a caret inside the link, with nothing selected; the shortcut must still
  // find the whole link and its address.
  await userEvent.keyboard('{ArrowRight}{ArrowLeft}{Control>}k{/Control}')
  await expect.element(address).toHaveValue('https://example.com/a')
  await address.fill('HTTP://example.com/b')
  await button('Insert').click()
  await save()
  // A scheme in capitals counts as one: it stays as typed and no second one is put before it.
  expect(saved.at(-1)).toBe('See [plan](HTTP://example.com/b)')

  // This takes the caret out of the link to the place right behind `See`, where the next link goes
  // in.
  await userEvent.keyboard('{ArrowLeft}{ArrowLeft}')
  await expect.element(linkButton).not.toHaveAttribute('aria-pressed')
  await userEvent.keyboard('{Control>}k{/Control}')
  await userEvent.keyboard('a.example{Escape}')
  await expect.element(text).toHaveFocus()
  await userEvent.keyboard('{Control>}k{/Control}a.example{Enter}')
  await save()
  // With nothing selected, the address serves as the link's text as well. The one given up by
  // Escape has left no trace.
  expect(saved.at(-1)).toBe('See[https://a.example](https://a.example) [plan](HTTP://example.com/b)')
})

test('a phone’s first touch on a button formats, too', async () => {
  vi.spyOn(navigator, 'userAgent', 'get').mockReturnValue('Android')
  // Without this, tests that run later in this page would still be told that it is a phone.
  onTestFinished(() => void vi.restoreAllMocks())
  // The editor puts a line after a list as soon as it is touched.
  const { saved, save } = open('One\n\n- two')
  // The text was never clicked, so the button has to work before the editor has had the focus. It
  // quotes the first paragraph and leaves the list alone.
  await button('Blockquote').click()
  await save()
  expect(saved).toEqual(['> One\n\n- two'])
})
