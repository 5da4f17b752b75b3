import { statusOf } from '#common/answer-error.ts'

type Place = {
  /** Puts `text` where `expected` stands. Resolves to what the service made of it; refused with 409 where it no longer stands. */
  write: (text: string, expected: string) => Promise<string>
  /** What stands there now, after a failure; undefined when nobody can tell. */
  read: (error: unknown) => Promise<string | undefined>
  /** Joins what was typed in place of `original` with what others have made of that. Without it, the user decides. */
  merge?: (mine: string, original: string, theirs: string) => string
}

/** While two people write, somebody may be quicker several times. */
const mostTries = 5

/** Saves texts that others may be editing, too, so that nobody's words are replaced unasked. */
export function createSharedTexts() {
  /** What stands where the user sees a text: the service tidies what it stores, and others write. */
  const known = new Map<string, { seen: string; stored: string }>()

  /** Saves `text` where `replaced` was, as its user saw it. Resolves to what stands there then. */
  async function save(
    key: string,
    text: string,
    replaced: string,
    place: Place,
    tries = mostTries,
  ): Promise<string> {
    const last = known.get(key)
    const expected = last && isSame(last.seen, replaced) ? last.stored : replaced
    const { write, read, merge } = place
    const wanted = merge && !isSame(expected, replaced) ? merge(text, replaced, expected) : text
    const stored = await write(wanted, expected).catch(async (error) => {
      const now = await read(error)
      // Perhaps only the answer was lost.
      if (now !== undefined && isSame(now, wanted)) return now
      if (now === undefined || statusOf(error) !== 409) throw error
      // Whoever is told that others have changed it replaces what stands there now by another try.
      known.set(key, { seen: replaced, stored: now })
      const isOnlyTidied = isSame(now, expected) && now !== expected
      if (tries > 1 && (merge || isOnlyTidied)) return save(key, text, replaced, place, tries - 1)
      throw error
    })
    known.set(key, { seen: text, stored })
    return stored
  }

  return { save }
}

/** Blanks at the ends don't count: the service takes them off. */
const isSame = (one: string, other: string) => one.trim() === other.trim()
