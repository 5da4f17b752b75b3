import { useEffect } from 'react'
import { useLibraryResource } from '#renderer/data/library-cache.ts'
import { meetings } from '../meetings.ts'

/** Whom the user knows, for screens and for each of their rows: the list is read once and kept fresh for all. */
export function useDirectory() {
  const { directory } = meetings()
  const {
    data: people = noPeople,
    loading,
    error,
  } = useLibraryResource(directory.resource, directory.isFollowed())
  useEffect(() => directory.follow(), [directory])
  return { people, loading, error }
}

const noPeople: readonly never[] = []
