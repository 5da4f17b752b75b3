import { expect, test, vi } from 'vitest'
import { page } from 'vitest/browser'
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
