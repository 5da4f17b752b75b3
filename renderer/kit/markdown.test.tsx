/*
 * Checks both sides of the line that isEndless draws: texts too costly to read stay as they were
 * typed, while ordinary and merely long ones are drawn. Some long samples are only put to
 * isEndless, others are mounted and compared with what reaches the page.
 */
import { expect, test } from 'vitest'
import { mount } from '#renderer/mount.test-support.ts'
import { keepsEverything } from './editors/notes-markdown.ts'
import { isEndless } from './endless-markdown.ts'
import { Markdown } from './markdown.ts'

// The first entry fills %s in the title. In the last and the third to last, backticks enclose no
// code, as one belongs to an address or each stands in its own item, so the marks between them
// still have to be weighed as emphasis.
test.each([
  ['quotes in quotes', '>'.repeat(32_000)],
  ['lists in lists', `Look:\n${'- '.repeat(16_000)}a`],
  ['footnotes in lists', '- [^a]:'.repeat(4_500)],
  ['marks of emphasis', `${'*a '.repeat(5_000)}b${' a*'.repeat(5_000)}`],
  ['the same below each other', `Look:\n${'2. *a\n'.repeat(5_000)}b`],
  ['ends of links', 'a] '.repeat(16_000)],
  ['code that ends nowhere', '\\```- '.repeat(5_000)],
  ['beginnings of comments', `a ${'<!--'.repeat(16_000)}`],
  ['an address without end', `http://a/${'.'.repeat(32_000)}a`],
  ['footnotes with lists', '[^a]: a|-|-|\nx\n+ '.repeat(2_200)],
  ['rows of a wide table', `${'a|'.repeat(1_000)}\n${'-|'.repeat(1_000)}${'\nx'.repeat(1_000)}`],
  ['underlined headings', 'a\n=\n'.repeat(8_000)],
  ['lists that end with their lines', '- *\n'.repeat(8_000)],
  ['lines that go on with an item', `- ${'a\n'.repeat(16_000)}`],
  ['the same in signs', `http://a/${'&a;'.repeat(10_000)}a`],
  ['marks between what only looks like code', `<http://a/\`>${'*a_ '.repeat(8_000)}\``],
  ['the same in two items', `- \`\n- ${'*a_ '.repeat(8_000)}b\n- \``],
])('%s that would take minutes to read stay text, in messages and in notes', (_, text) => {
  // Being equal to the last character shows that nothing was read as markdown, which would have
  // swallowed the marks.
  expect(mount(<Markdown>{text}</Markdown>).place.textContent).toBe(text)
  expect(keepsEverything(text)).toBe(false)
})

test('what people write is drawn', () => {
  const quotes = '> '.repeat(20)
  const { place } = mount(<Markdown>{`${quotes}**Yes**\n\n${'-'.repeat(80)}\n\n1. - Go`}</Markdown>)
  expect(place.querySelectorAll('blockquote')).toHaveLength(20)
  // Matches come in document order, so this checks their sequence as well.
  expect(Array.from(place.querySelectorAll('strong, hr, ol ul'), ({ tagName }) => tagName)).toEqual([
    'STRONG',
    'HR',
    'UL',
  ])
})

test('code, tables and lists are drawn however long they are', () => {
  // These are 77,500 characters, more than the longest text in the first test, so length alone
  // must not decide.
  const code = "const value = input['key'] < 3\n".repeat(2_500)
  const table = `| a | b |\n|---|---|\n${'| snake_case_name | [x](https://example.com) |\n'.repeat(900)}`
  const list = '- **One** or _two_\n'.repeat(600)
  const { place } = mount(<Markdown>{`\`\`\`ts\n${code}\`\`\`\n${list}`}</Markdown>)
  expect(place.querySelector('code')?.textContent).toBe(code)
  // No blank lines part the items, so each em is a direct child of its li, without a paragraph
  // between.
  expect(place.querySelectorAll('li > em')).toHaveLength(600)
  expect(isEndless(table)).toBe(false)
  expect(isEndless(`\`\`\`\n${`${'|'.repeat(80)}\nbuilt\n`.repeat(500)}\`\`\``)).toBe(false)

  // Outside a fence these lines would make lists, quotes and headings. The fence below starts at
  // the margin and so ends the list before it.
  const diff = '- old\n+ new\n> quoted\n===\nother\n---\n'.repeat(1_000)
  expect(
    mount(<Markdown>{`- one\n\`\`\`\n${diff}\`\`\``}</Markdown>).place.querySelector('code')?.textContent,
  ).toBe(diff)
  expect(isEndless('- One\n\n  more\n\n'.repeat(2_100))).toBe(false)
  expect(isEndless('One\n\n---\n\n'.repeat(2_100))).toBe(false)
  expect(isEndless('`one.ts` and `two.ts`\n'.repeat(600))).toBe(false)

  // 12,000 characters on a single line; the code element ends with the line break before the
  // closing fence.
  const data = '{"a":[1,2]},'.repeat(1_000)
  expect(
    mount(<Markdown>{`\`\`\`\n${data}\n\`\`\``}</Markdown>).place.querySelector('code')?.textContent,
  ).toBe(`${data}\n`)
})
