import { cloneElement, Fragment, type ReactElement } from 'react'
import { fill, type TextKey, type TextValues } from '#common/texts.ts'
import { t } from './texts.ts'

type TaggedText = Extract<TextKey, `${string}</${string}>${string}`>

/**
 * A text with marked words, such as a link inside a sentence: each `<name>…</name>` becomes `tags.name`
 * around those words. Values go in last, so that a value with tags of its own stays plain text.
 */
export function Translated({
  text,
  values,
  tags,
}: {
  text: TaggedText
  values?: TextValues
  tags: Readonly<Record<string, ReactElement>>
}) {
  // Splitting by a pattern with two groups gives: plain, name, words, plain, name, words, …, plain.
  const parts = t(text as string).split(/<(\w+)>(.*?)<\/\1>/)
  return parts.map((part, index) => {
    const key = `${index}`
    if (index % 3 === 0) return <Fragment key={key}>{fill(part, values)}</Fragment>
    const element = tags[part]
    if (index % 3 === 2) return null
    const words = fill(parts[index + 1] ?? '', values)
    return element ? cloneElement(element, { key }, words) : <Fragment key={key}>{words}</Fragment>
  })
}
