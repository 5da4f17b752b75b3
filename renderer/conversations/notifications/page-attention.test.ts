/*
 * Checks that an element with the dialog role covers the main view until it carries
 * `data-dialog-popover`; focus is faked, so the result hangs on the panel alone.
 */
import { expect, onTestFinished, test, vi } from 'vitest'
import { isMainViewWatched } from './page-attention.ts'

test('whoever opens a message’s menu still looks at the conversation, unlike behind a dialog', () => {
  vi.spyOn(document, 'hasFocus').mockReturnValue(true)
  const panel = document.body.appendChild(document.createElement('div'))
  onTestFinished(() => panel.remove())
  panel.role = 'dialog'
  expect(isMainViewWatched()).toBe(false)
  panel.dataset.dialogPopover = ''
  expect(isMainViewWatched()).toBe(true)
})
