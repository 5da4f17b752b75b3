import { library } from '#renderer/data/library.ts'
import { useLibraryResource } from '#renderer/data/library-cache.ts'

/** The meetings and actions to refer to: the last known at once, new ones as they come. Asks only while `isOpen`. */
export function useMenuReferences(isOpen: boolean) {
  const meetings = useLibraryResource(isOpen ? library.meetings : null)
  const actions = useLibraryResource(isOpen ? library.actions : null)
  return {
    meetings: meetings.data,
    actions: actions.data,
    loading: meetings.loading || actions.loading,
    error: meetings.error || actions.error,
    retry: () => void Promise.all([meetings, actions].map(({ refresh }) => refresh())),
  }
}
