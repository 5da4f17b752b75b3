import type { LibraryScreenProps } from '../library/library-screen.ts'

/** All that is to be done. */
export function Actions(_: LibraryScreenProps) {
  return null
}
