/** Nobody nests lists and quotes so deep. */
const deep = /^(?:[ \t]*(?:>|(?:[-+*]|\d{1,9}[.)])[ \t])){30}/m
/** An address may end before each of these, and at every one all the others are read again. */
const punctuation = /(?<![!"'),.:;?\]_~*])(?:[!"'),.:;?\]_~*]|&[a-z]+;){1000}/i
const mostMarks = 2_000

/**
 * Whether reading a text as markdown would keep the page busy for minutes, or fail. Bots repeat whatever a hostile mail
 * made them, in messages and notes alike.
 */
export function isEndless(text: string) {
  // Inside one paragraph, every mark of emphasis, of a link or of HTML is matched with all the others.
  return (
    deep.test(text) ||
    punctuation.test(text) ||
    text.split(/\n\s*\n/).some((part) => part.split(/[*_~\]<]/).length > mostMarks)
  )
}
