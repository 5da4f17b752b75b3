/*
 * Renders message texts in a browser and checks what their links, pictures and line breaks become.
 * `window.open` is spied on, as neither a footnote nor a file that wasn't sent may open anything.
 */
import { toast } from 'sonner'
import { expect, test, vi } from 'vitest'
import { page } from 'vitest/browser'
import { mount } from '#renderer/mount.test-support.ts'
import { ConversationProvider } from '../conversation/conversation-data.tsx'
import { MessageMarkdown } from './message-markdown.tsx'

test('a footnote is shown in its own message', async () => {
  const opened = vi.spyOn(window, 'open')
  // Shown twice below, so that the footnote ids repeat: a search of the whole page would find the
  // first copy's.
  const content = 'Sales rose.[^1]\n\n[^1]: By 8%.'
  mount(
    <>
      <MessageMarkdown content={content} />
      <MessageMarkdown content={content} />
    </>,
  )
  const shown = vi.spyOn(Element.prototype, 'scrollIntoView').mockImplementation(() => {})
  await page.getByRole('link', { name: '1', exact: true }).last().click()
  // `contexts` holds the `this` of each call, here the element scrolled to. The second copy's link
  // was clicked, so it must be the last list item.
  expect(shown.mock.contexts).toEqual([page.getByRole('listitem').last().element()])
  expect(opened).not.toHaveBeenCalled()
})

test('a link to a file that the bot has not sent leads nowhere, and says so', async () => {
  const opened = vi.spyOn(window, 'open').mockReturnValue(null)
  mount(
    <ConversationProvider>
      <MessageMarkdown content="See [the report](sales/report.pdf)." />
    </ConversationProvider>,
  )
  // The address is relative, so it can't be parsed as a URL and is taken for a file.
  await page.getByRole('link').click()
  expect(toast.getToasts()).toMatchObject([{ title: 'Could not load this file.' }])
  expect(opened).not.toHaveBeenCalled()
})

// The alt text becomes the link's text, or the picture's address if there is none. Inside another
// link, the outer address is kept.
test.each([
  [
    '![Sales](https://example.com/a.png?q=secret)',
    '<a href="https://example.com/a.png?q=secret" rel="noreferrer">Sales</a>',
  ],
  [
    '[![](https://example.com/a.png)](https://example.com)',
    '<a href="https://example.com" rel="noreferrer">https://example.com/a.png</a>',
  ],
  [
    '![Sales][1]\n\n[1]: https://example.com/a.png',
    '<a href="https://example.com/a.png" rel="noreferrer">Sales</a>',
  ],
])('%s is a link that fetches nothing by itself', (content, html) => {
  const { place } = mount(<MessageMarkdown content={content} />)
  expect(place.querySelector('p')?.innerHTML).toBe(html)
})

test('lines end where they were ended, save in code', () => {
  const { place } = mount(<MessageMarkdown content={'Dear **Mira\nLindqvist**,\nhello\n\n```\na\nb\n```'} />)
  // Each single newline becomes a `br`, even within bold text.
  const lines = 'Dear <strong>Mira<br>\nLindqvist</strong>,<br>\nhello'
  expect(place.querySelector('p')?.innerHTML).toBe(lines)
  expect(place.querySelector('pre')?.textContent).toBe('a\nb\n')
})
