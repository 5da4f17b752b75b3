import type { JSONContent } from '@tiptap/core'

type Mark = NonNullable<JSONContent['marks']>[number]

/**
 * The marks around one text, from the inside out, in whatever order they come. A link's brackets are signs, which emphasis
 * can't always have at its edge.
 */
const outwards = ['underline', 'strike', 'italic', 'bold', 'link']

/** Where marks stand: between what, and whether in bold text. */
type Surroundings = { before?: JSONContent; after?: JSONContent; isBold?: boolean }

/**
 * The marks of a line as nodes around their text. Written beside each other, two that overlap would cut each other up, and
 * markdown would read neither.
 */
export const nestMarks = (line: JSONContent[]) => nest(line.flatMap(splitEdges))

function nest(line: JSONContent[], around: Surroundings = {}): JSONContent[] {
  const nested: JSONContent[] = []
  for (let start = 0, end = 0; start < line.length; start = end) {
    const endOf = (mark: Mark) => {
      let next = start + 1
      while (next < line.length && has(line[next], mark)) next++
      return next
    }
    const marks = line[start]?.marks?.filter(({ type }) => type !== 'code') ?? []
    const rank = (mark: Mark) => endOf(mark) + outwards.indexOf(mark.type) / outwards.length
    const [longest] = marks.toSorted((one, other) => rank(other) - rank(one))
    end = longest ? endOf(longest) : start + 1
    const part = line.slice(start, end)
    const [before, after] = [line[start - 1] ?? around.before, line[end] ?? around.after]
    nested.push(...(longest ? wrap(part, longest, { ...around, before, after }) : part))
  }
  return nested
}

/**
 * Markdown reads no emphasis with a blank at its edge, or with a sign there and a letter beside it, as is usual in languages
 * without spaces: its asterisks would stay in the text. Such edges are written outside of it.
 */
function wrap(part: JSONContent[], mark: Mark, around: Surroundings): JSONContent[] {
  const isBold = around.isBold || mark.type === 'bold'
  const inside = part.map((node) => without(node, (other) => isSame(mark, other)))
  if (!isEmphasis(mark)) return [{ ...mark, content: nest(inside, { isBold }) }]

  let [start, end] = [0, part.length]
  const before = () => part[start - 1] ?? around.before
  const after = () => part[end] ?? around.after
  while (start < end && !canEnd(part[start], letterAt(before(), -1))) start++
  while (start < end && !canEnd(part[end - 1], letterAt(after(), 0))) end--

  const emphasised = inside.slice(start, end)
  const isBesideBold = around.isBold || emphasised.some((node) => has(node, { type: 'bold' }))
  const isFree = !isWord(letterAt(before(), -1)) && !isWord(letterAt(after(), 0))
  // Beside the asterisks of bold text, those of italic text would be counted as theirs.
  const attrs = mark.type === 'italic' && isBesideBold && isFree ? { sign: '_' } : mark.attrs
  const content = nest(emphasised, { before: before(), after: after(), isBold })
  const free = (node: JSONContent) => without(node, (other) => isEmphasis(other) || !node.text?.trim())
  return [
    ...nest(part.slice(0, start).map(free)),
    ...(content.length ? [{ ...mark, attrs, content }] : []),
    ...nest(part.slice(end).map(free)),
  ]
}

const isSame = (one: Mark, other: Mark) => one.type === other.type && one.attrs?.href === other.attrs?.href
const has = ({ marks = [] }: JSONContent = {}, mark: Mark) => marks.some((other) => isSame(mark, other))
const isEmphasis = ({ type }: Mark) => ['bold', 'italic', 'strike'].includes(type)

const without = (node: JSONContent, isOut: (mark: Mark) => boolean): JSONContent => ({
  ...node,
  marks: node.marks?.filter((mark) => !isOut(mark)),
})

/** The blanks and signs at its ends by themselves. */
function splitEdges(node: JSONContent): JSONContent[] {
  const parts = node.marks?.some(isEmphasis) && node.text?.match(/\s+|[\p{P}\p{S}]+|[^\s\p{P}\p{S}]+/gu)
  if (!parts) return [node]
  const middle = parts.splice(2, parts.length - 4).join('')
  return parts.toSpliced(2, 0, middle).flatMap((text) => (text ? { ...node, text } : []))
}

/** Whether emphasis can begin or end with this part of a line, right beside that letter. */
const canEnd = ({ text = '' }: JSONContent = {}, beside: string) =>
  text.trim() !== '' && (isWord(text) || !isWord(beside))

/** What markdown sees at one end of a part. */
function letterAt(part: JSONContent = {}, end: 0 | -1) {
  const letter = part.text?.at(end) ?? ''
  if (has(part, { type: 'code' })) return '`'
  // Of all signs, it takes only the tilde for a letter.
  return letter.trim() && has(part, { type: 'strike' }) ? 'x' : letter
}

const isWord = (text: string) => /[^\s\p{P}\p{S}]/u.test(text)
