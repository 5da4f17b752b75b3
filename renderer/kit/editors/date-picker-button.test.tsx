/*
 * Drives the date field with real presses and keys, and checks when it opens the picker and when
 * it reports a date. Half-deleted dates must end in the old value, and fully deleted ones in a
 * single report once the focus has left.
 */
import { expect, test, vi } from 'vitest'
import { page, userEvent } from 'vitest/browser'
import { mount } from '#renderer/mount.test-support.ts'
import { DatePickerButton } from './date-picker-button.tsx'

test('a press on the date opens the picker, also where a browser waits for one on its icon', async () => {
  const showPicker = vi.spyOn(HTMLInputElement.prototype, 'showPicker').mockReturnValue()
  mount(
    <DatePickerButton value="2026-03-31" label="Due date" onChange={() => {}}>
      Tuesday
    </DatePickerButton>,
  )
  await page.getByLabelText('Due date').click()
  expect(showPicker).toHaveBeenCalledOnce()
})

test('a date that is deleted part by part is gone, and one of which a part is left stays', async () => {
  const onChange = vi.fn()
  mount(
    <DatePickerButton value="2026-03-31" label="Due date" onChange={onChange}>
      Tuesday
    </DatePickerButton>,
  )
  const field = page.getByLabelText('Due date')
  // Two parts are emptied and the third stays, which is invalid input, so leaving puts the old
  // value back.
  await userEvent.keyboard('{Tab}{Backspace}{Tab}{Backspace}{Tab}{Tab}{Tab}')
  expect(onChange).not.toHaveBeenCalled()
  await expect.element(field).toHaveValue('2026-03-31')
  field.element().focus()
  await userEvent.keyboard('{Backspace}{Tab}{Backspace}{Tab}{Backspace}')
  // The user looks at another window.
  field.element().dispatchEvent(new FocusEvent('focusout', { bubbles: true }))
  // The field is still the document's active element, so this blur doesn't count as leaving.
  expect(onChange).not.toHaveBeenCalled()
  await userEvent.keyboard('{Tab}{Tab}')
  expect(onChange).toHaveBeenCalledExactlyOnceWith('', true)
})
