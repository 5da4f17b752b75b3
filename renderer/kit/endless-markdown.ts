/** Nobody nests lists and quotes so deep, or writes such a word. */
const endless = /^(?:[ \t]*(?:>|(?:[-+*]|\d{1,9}[.)])[ \t])){30}|(?<!\S)\S{5000}/m
const mostMarks = 2_000

/**
 * Whether reading a text as markdown would keep the page busy for minutes, or fail. Bots repeat whatever a hostile mail
 * made them, in messages and notes alike.
 */
export function isEndless(text: string) {
  // Marks of emphasis are matched with each other inside one paragraph.
  return endless.test(text) || text.split(/\n\s*\n/).some((part) => part.split(/[*_~]/).length > mostMarks)
}
