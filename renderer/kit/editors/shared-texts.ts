import { statusOf } from '#common/answer-error.ts'

type Place = {
  /** Puts `text` where `expected` stands. Resolves to what the service made of it; refused with 409 where it no longer stands. */
  write: (text: string, expected: string) => Promise<string>
  /** What stands there now, after a failure; undefined when nobody can tell. */
  read: (error: unknown) => Promise<string | undefined>
  /** Joins what was typed in place of `original` with what others have made of that. Without it, the user decides. */
  merge?: (mine: string, original: string, theirs: string) => string
  /** The text was sent before, perhaps by a former page, and may have arrived. */
  isRepeated?: boolean
}

/** While two people write, whoever has the slower connection may come too late many times. */
const mostTries = 20

/** Saves texts that others may be editing, too, so that nobody's words are replaced unasked. */
export function createSharedTexts() {
  /**
   * What stands where the user sees a text: the service tidies what it stores, and others write. `meant` is the same
   * as it was before the service tidied it.
   */
  const known = new Map<string, { seen: string; stored: string; meant: string }>()
  /** What was sent since without an answer. Any of it may have arrived, and been changed there by others. */
  const unanswered = new Map<string, string[]>()

  /** Saves `text` where `replaced` was, as its user saw it. Resolves to what stands there then. */
  async function save(
    key: string,
    text: string,
    replaced: string,
    place: Place,
    tries = mostTries,
  ): Promise<string> {
    const last = known.get(key)
    const { stored: expected, meant } =
      last && isSame(last.seen, replaced) ? last : { stored: replaced, meant: replaced }
    const own = [...(unanswered.get(key) ?? []), ...(place.isRepeated ? [text] : [])]
    const original = own.reduce((last, sent) => (hasArrived(sent, last, expected) ? sent : last), replaced)
    const { write, read, merge } = place
    const wanted = merge && !isSame(meant, original) ? merge(text, original, meant) : text
    const stored = await write(wanted, expected).catch(async (error) => {
      const isRefused = statusOf(error) === 409
      if (!isRefused) unanswered.set(key, [...own, text])
      const now = await read(error)
      // Perhaps only the answer was lost.
      if (now !== undefined && isSame(now, wanted)) return now
      if (now === undefined || !isRefused) throw error
      // Whoever is told that others have changed it replaces what stands there now by another try.
      known.set(key, { seen: replaced, stored: now, meant: now })
      const isOwn = now !== expected && [expected, ...own].some((sent) => isSame(sent, now))
      if (tries > 1 && (merge || isOwn)) return save(key, text, replaced, place, tries - 1)
      throw error
    })
    known.set(key, { seen: text, stored, meant: hasSameWords(stored, wanted) ? wanted : stored })
    unanswered.delete(key)
    return stored
  }

  return { save }
}

/** Blanks at the ends don't count: the service takes them off. */
const isSame = (one: string, other: string) => one.trim() === other.trim()

/**
 * Whether `sent` has replaced `last` at the service: then `now` has all its new words, and most of them in their place,
 * whatever others have written between them.
 */
function hasArrived(sent: string, last: string, now: string) {
  const [old, own] = [wordsOf(last), wordsOf(sent)]
  const known = new Set([...old, ...own])
  const present = wordsOf(now).filter((word) => known.has(word))
  function shareOf(partsOf: (words: string[]) => string[]) {
    const [before, after] = [new Set(partsOf(old)), new Set(partsOf(present))]
    const added = partsOf(own).filter((part) => !before.has(part))
    return added.length ? added.filter((part) => after.has(part)).length / added.length : undefined
  }
  return (shareOf(pairsOf) ?? 0) > 0.5 && (shareOf((words) => words) ?? 1) === 1
}

/** Without what marks lists and tables: the editor writes that otherwise than the service. */
const wordsOf = (text: string): string[] =>
  text.replace(/^ *\d+[.)]/gm, '').match(/\p{Lo}|[\p{L}\p{N}]+/gu) ?? []

const hasSameWords = (one: string, other: string) => wordsOf(one).join(' ') === wordsOf(other).join(' ')

const pairsOf = (words: string[]) => words.map((word, place) => `${words[place - 1]} ${word}`)
