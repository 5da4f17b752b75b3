/** Reduces markdown to one line of plain text. Runs on every keystroke of a draft, so its time grows with the length only. */
export function plainTextPreview(content: string) {
  return withoutTags(unwrapLinks(unwrapLinks(content, '!['), '['))
    .replace(/(^|\n)\s{0,3}(?:#{1,6}\s|>\s*|[-*+]\s)/g, ' ')
    .replace(/[*_~`]/g, '')
    .replace(/\s+/g, ' ')
    .trim()
}

/** Replaces each "[text](target)" behind the opener by its text. */
function unwrapLinks(text: string, opener: '![' | '[') {
  let result = ''
  let done = 0
  for (let open = text.indexOf(opener); open !== -1; ) {
    const start = open + opener.length
    const close = text.indexOf(']', start)
    if (close === -1) break
    const isLink = text[close + 1] === '(' && (opener === '![' || close > start)
    const end = isLink ? text.indexOf(')', close + 2) : -1
    if (isLink && end === -1) break
    if (isLink) {
      result += text.slice(done, open) + text.slice(start, close)
      done = end + 1
    }
    // Every opener before this "]" would end at it too, so the search goes on behind it.
    open = text.indexOf(opener, isLink ? done : close + 1)
  }
  return result + text.slice(done)
}

function withoutTags(text: string) {
  let result = ''
  let done = 0
  for (let open = text.indexOf('<'); open !== -1; open = text.indexOf('<', done)) {
    const close = text.indexOf('>', open + 1)
    if (close === -1) break
    result += text.slice(done, open)
    done = close + 1
  }
  return result + text.slice(done)
}
