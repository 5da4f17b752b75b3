import type { Reference } from '#common/records/references.ts'

/** What the composer below the library refers to. */
export type ComposerReferences = {
  /** Undefined while nothing can be referred to. */
  toggle?: (reference: Reference) => void
  has: (kind: Reference['kind'], id: string) => boolean
}

/** What the shell tells the library's two sections. */
export type LibraryScreenProps = {
  references: ComposerReferences
  /** Only these rows: those of one link in a message, inside its dialog. */
  group?: { ids: readonly string[]; query: string }
}
