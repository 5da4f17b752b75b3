export type WrittenWord = {
  word: string
  /** The last word of the line at whose end it was written; none when it began a line of its own. */
  after?: string
}

/** Without those that somebody is still typing. */
const wordsOf = (line: string): string[] => line.match(/[a-z]+\d{3}/g) ?? []

/** The words of a text, line by line, whatever marks its lines. */
export const linesOf = (lines: readonly string[]) => lines.map(wordsOf).filter(({ length }) => length > 0)

/** Compares what several people wrote with the notes that came of it. Every word stays, once, and in its line. */
export function judgeNotes(notes: string, written: readonly WrittenWord[]) {
  const lines = linesOf(notes.split('\n'))
  const words = lines.flat()
  const isMissing = ({ word }: WrittenWord) => !words.includes(word)
  const isInPlace = ({ word, after }: WrittenWord) =>
    lines.some((line) =>
      after === undefined
        ? line[0] === word
        : line.includes(after) && line.indexOf(after) < line.lastIndexOf(word),
    )
  const namesOf = (some: readonly WrittenWord[]) => some.map(({ word }) => word)
  return {
    lost: namesOf(written.filter(isMissing)),
    doubled: [...new Set(words.filter((word, place) => words.indexOf(word) !== place))],
    displaced: namesOf(written.filter((one) => !isMissing(one) && !isInPlace(one))),
  }
}
