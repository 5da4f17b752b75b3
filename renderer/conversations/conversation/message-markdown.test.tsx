import { expect, test, vi } from 'vitest'
import { page } from 'vitest/browser'
import { mount } from '#renderer/mount.test-support.ts'
import { MessageMarkdown } from './message-markdown.tsx'

test('a footnote is shown in its own message', async () => {
  const opened = vi.spyOn(window, 'open')
  const content = 'Sales rose.[^1]\n\n[^1]: By 8%.'
  mount(
    <>
      <MessageMarkdown content={content} />
      <MessageMarkdown content={content} />
    </>,
  )
  const shown = vi.spyOn(Element.prototype, 'scrollIntoView').mockImplementation(() => {})
  await page.getByRole('link', { name: '1', exact: true }).last().click()
  expect(shown.mock.contexts).toEqual([page.getByRole('listitem').last().element()])
  expect(opened).not.toHaveBeenCalled()
})
