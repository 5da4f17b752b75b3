import { libraryKey, useLibraryResource } from '#renderer/data/library-cache.ts'
import { loadLibrary } from '#renderer/data/library-loaders.ts'

/** The meetings and actions to refer to: the last known at once, new ones as they come. Asks only while `isOpen`. */
export function useMenuReferences(owner: string, isOpen: boolean) {
  const key = (section: string) => (isOpen ? libraryKey(owner, section) : null)
  const meetings = useLibraryResource(key('meetings'), () => loadLibrary('meetings'))
  const actions = useLibraryResource(key('action-items'), () => loadLibrary('action-items'))
  return {
    meetings: meetings.data,
    actions: actions.data,
    loading: meetings.loading || actions.loading,
    error: meetings.error || actions.error,
    retry: () => void Promise.all([meetings, actions].map(({ refresh }) => refresh())),
  }
}
