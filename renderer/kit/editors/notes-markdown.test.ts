/*
 * Sends notes through the editor and back, and checks that nothing is lost on the way. `edit`
 * reads a text as markdown and `readNotes` writes the document out again; where content was
 * inserted in between, the result is often read a second time, since wrong markdown shows only
 * then. `keepsEverything` is asked both about texts that must survive and about some that it must
 * turn down.
 */
import { Editor } from '@tiptap/core'
import { expect, onTestFinished, test } from 'vitest'
import { notesExtensions } from './notes-extensions.ts'
import { keepsEverything, readNotes } from './notes-markdown.ts'

function edit(content: string) {
  const editor = new Editor({ extensions: notesExtensions(''), content, contentType: 'markdown' })
  onTestFinished(() => editor.destroy())
  return editor
}

// They stand as the writer itself puts them, since they are compared letter by letter. The fence
// of four comes from the code inside: its longest run of backticks is 3, so `CodeBlock` adds 3 - 2
// = 1 to the usual three.
test.each([
  '# Plan\n\n#### Deep heading\n\nSome **bold**, *slanted*, <u>lined</u>, ~~gone~~ and `code_here`.',
  '- One\n- Two\n  - Three\n\n1. **First**\n2. Second\n   ```js\n   if (x) {\n     y()\n   }\n   ```',
  '- [ ] Open\n- [x] Done\n  - [ ] Below',
  'Before\n\n| Step | Then     |\n| ---- | :--------: |\n| a\\|b | **71 %** |\n\nAfter',
  '> Said\n>\n> twice\n\n---\n\n[Notes](meeting:42) and [more](https://example.com/a_b "Title")',
  'Part of a **~~wo~~**rd, and of an*~~other~~*',
  'A. Smith said so in\n1986. A good year.\n\n\n\nBelow three lines',
  '````md\n```js\nrun()\n```\n````\n\nAfter',
  'Q&A -> 3 < 5 > 2, `a &amp; b` and &amp;copy;\n\n```\n&lt; &amp;\n```',
  'Took &lt;2 s: **done** -> next',
  '[Q&A](https://example.com/?a=1&amp;b=2 "R&amp;D") grew by 5% > 3%, \\``&amp;`\n\n- &gt; no quote',
  '- One\n  - &nbsp;\n  - Two\n\n1. One\n   1. &nbsp;',
  '- One\n\n- [ ] Two  \n  more\n- [ ] \n- [x] Three\n\n  below\n\n- Four',
])('writes back what it read: %j', (text) => {
  expect(keepsEverything(text)).toBe(true)
  // A backslash before an underscore is let pass, as is the one behind 1986: that number begins a
  // line, and `Paragraph` escapes its dot lest it begin a list.
  expect(readNotes(edit(text)).replace(/\\_|1986\\\./g, (escaped) => escaped.replace('\\', ''))).toBe(text)
})

test.each([
  ['an empty quote at the end', 'Text', 'end', 'toggleBlockquote', 'Text'],
  ['a rule in a list', '- One', 'end', 'setHorizontalRule', '- One\n  ***'],
  ['a line break at the beginning of an item', '- [ ] One', 'start', 'setHardBreak', '- [ ] One'],
] as const)('%s leaves the text beside it as it was', (_, text, place, command, written) => {
  const editor = edit(text)
  editor.commands.focus(place)
  // Without a new paragraph, the quote would take in "Text" itself instead of an empty line below
  // it.
  if (command === 'toggleBlockquote') editor.commands.splitBlock()
  editor.commands[command]()
  expect(readNotes(editor)).toBe(written)
  expect(keepsEverything(written)).toBe(true)
})

test('an item that begins with an empty line keeps what stands below that', () => {
  const editor = edit('1. One\n2. Two')
  // Position 0 is before the list, 1 before its first item, 2 inside that and before "One". The
  // empty paragraph thus comes first, and `ListItem` leaves it out when writing.
  editor.commands.insertContentAt(2, { type: 'paragraph' })
  expect(readNotes(editor)).toBe('1. One\n2. Two')
})

test('a heading keeps its line breaks, and a number sign at its end', () => {
  const editor = edit('# One')
  // The heading's text begins at 1, so 4 is right behind "One". Written, this is `# One<br>in C
  // \#`.
  editor.commands.insertContentAt(4, [{ type: 'hardBreak' }, { type: 'text', text: 'in C #' }])
  expect(edit(readNotes(editor)).getJSON().content?.[0]).toEqual(editor.getJSON().content?.[0])
})

test('a mail that was answered a thousand times stays text', () => {
  // These are 4,400 lines without a blank one between them: a bare line still goes on in the quote
  // above it. The answer has to be false, not an error.
  expect(keepsEverything('Yes\n> Really?\n>> No\n> Why?\n'.repeat(1_100))).toBe(false)
})

test('keeps addresses in bold', () => {
  expect(keepsEverything('**ana@example.com** and ~~*www.example.com*~~')).toBe(true)
})

test.each([
  '![plan](plan.png)',
  'Text <!-- for the bot -->',
  '---\ntitle: Plan\n---\n\nText',
  'Claim[^1]\n\n[^1]: Source',
  '[//]: # (hidden)\n\nText',
  '<details><summary>More</summary>Text</details>',
  '&copy; 2026',
])('knows what it would lose: %j', (text) => {
  expect(keepsEverything(`Before\n\n- a\n- b`)).toBe(true)
  expect(keepsEverything(text)).toBe(false)
})

test.each([
  '# no heading',
  '#',
  '- no list',
  '+ no list',
  '1. no list',
  '1) no list',
  '---',
  '> no quote',
  '*no* _marks_ `here`',
  '<b>no tag</b> &amp; &copy; <3 >',
  '[no](link)',
  '    no code',
  'https://example.com/a_b_c, then more',
])('typed text stays text: %j', (typed) => {
  const editor = edit('')
  editor.commands.insertContent({ type: 'text', text: typed })
  const again = edit(readNotes(editor))
  // Blanks at the ends don't count: of four in front, `Paragraph` writes three, and reading drops
  // those.
  expect(again.getText().trim()).toBe(typed.trim())
  expect(again.state.doc.firstChild?.type.name).toBe('paragraph')
  expect(again.getJSON().content?.[0]?.content?.find(({ marks }) => marks)?.marks?.[0]?.attrs?.href).toBe(
    typed.startsWith('https') ? 'https://example.com/a_b_c' : undefined,
  )
})

test.each(['#12 is next', '='])('a line of an item that begins with %j tears no list apart', (line) => {
  const editor = edit('1. One\n2. Two')
  const lineBreak = { type: 'hardBreak' }
  const lines = [lineBreak, { type: 'text', text: line }, lineBreak, { type: 'text', text: 'more' }]
  // Position 6 is right behind "One": list, item and paragraph take one position each to open, as
  // many as "1. " has characters.
  editor.commands.insertContentAt('1. One'.length, lines)
  const [list, again] = [editor, edit(readNotes(editor))].map(({ state }) => state.doc.firstChild?.toJSON())
  expect(again).toEqual(list)
})

// In markdown, asterisks with punctuation inside and a letter outside don't close, so `**確認：**明日`
// would show them. The colon and the brackets have to move out of the bold.
test.each([
  ['確認：', '明日'],
  ['「確認」', 'です'],
])('emphasis of %j right before %j leaves no asterisks in the text', (emphasised, next) => {
  const editor = edit('')
  const marks = [{ type: 'bold' }]
  const text = [{ text: '次は' }, { text: emphasised, marks }, { text: next }]
  editor.commands.insertContent(text.map((part) => ({ type: 'text', ...part })))
  const again = edit(readNotes(editor))
  expect(again.getText().trim()).toBe(`次は${emphasised}${next}`)
  expect(again.getHTML()).toContain('<strong>確認</strong>')
})

// Underscores stand where asterisks would run into those of the bold. The blank before "three"
// moves out of its marks, which can't open in front of a blank.
test.each([
  ['<strong><em>One</em> two, <em>three.</em></strong> Four', '**_One_ two, _three._** Four'],
  ['<u>One <strong>two</strong></u><strong> three</strong>', '<u>One **two**</u> **three**'],
  ['<s>One <em>two</em></s><em> three!</em><s>Four</s>', '~~One *two*~~ *three*!~~Four~~'],
  ['<a href="https://example.com"><strong>One</strong></a>s', '[**One**](https://example.com)s'],
])('marks that overlap stay apart: %s', (html, written) => {
  const editor = edit('')
  editor.commands.setContent(`<p>${html}</p>`)
  expect(readNotes(editor)).toBe(written)
  expect(keepsEverything(written)).toBe(true)
  expect(edit(written).getText().trim()).toBe(editor.getText().trim())
})

test.each([
  ['an empty task at the end', ['taskList', 'taskItem'], ['One', ''], '- [ ] One\n- [ ]'],
  ['an only task', ['taskList', 'taskItem'], [''], '- [ ]'],
  ['an empty item at the beginning', ['bulletList', 'listItem'], ['', 'Two'], '-\n- Two'],
  ['an empty number at the beginning', ['orderedList', 'listItem'], ['', 'Two'], '1.\n2. Two'],
])('%s doesn’t turn into text', (_, [list, item], lines, written) => {
  const editor = edit('')
  const itemOf = (text: string) => ({
    type: item,
    content: [{ type: 'paragraph', content: text ? [{ type: 'text', text }] : [] }],
  })
  editor.commands.setContent({ type: 'doc', content: [{ type: list, content: lines.map(itemOf) }] })
  expect(readNotes(editor)).toBe(written)
  // Read again, an empty box must be a task, not an item with the text "[ ]".
  expect(readNotes(edit(written))).toBe(written)
  expect(edit(written).getText().trim()).toBe(editor.getText().trim())
})

test('a cell keeps its words, whatever else is put into it', () => {
  const editor = edit('| Plan | |\n| --- | --- |\n| a | b |\n\nAfter')
  // 6 + 2 = 8 is the end of "Plan": table, row, cell and paragraph open first, so its letters
  // begin at 4.
  editor.commands.setTextSelection('| Plan'.length + 2)
  editor.commands.insertTable()
  editor.commands.insertContent('Budget')
  expect(edit(readNotes(editor)).getText()).toMatch(/Plan.*Budget/s)

  const blank = edit('| | |\n| --- | --- |\n| a | b |')
  blank.commands.setTextSelection(4)
  blank.commands.splitBlock()
  expect(keepsEverything(readNotes(blank))).toBe(true)
})

test('a table from a spreadsheet keeps each word in its column, below a header', () => {
  const editor = edit('')
  const table = [
    '<tr><td rowspan="2">Who</td><td colspan="2">Q1</td><td>Q2</td></tr>',
    '<tr><td>Jan</td><td>Feb</td><td>Apr</td></tr>',
  ]
  editor.commands.setContent(`<table>${table.join('')}</table>`)
  const cells = readNotes(editor).replaceAll(' ', '').split('\n')
  // "Who" spans two rows and "Q1" two columns, so `squareTable` fills the places they cover with
  // empty cells: 1 + 2 + 1 = 4 columns, and "Jan" stands in the second.
  expect(cells).toEqual(['|Who|Q1||Q2|', '|---|---|---|---|', '||Jan|Feb|Apr|'])
})
