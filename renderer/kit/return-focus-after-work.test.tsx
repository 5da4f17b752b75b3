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
  await expect.poll(() => document.activeElement).toBe(document.body)
  render(buttons(false))
  await expect.poll(() => document.activeElement).toBe(save)

  render(buttons(true))
  await userEvent.click(other)
  render(buttons(false))
  await new Promise(requestAnimationFrame)
  expect(document.activeElement).toBe(other)
  end()
})
