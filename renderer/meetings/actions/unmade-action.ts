import type { Person } from '#common/records/person.ts'
import { library } from '#renderer/data/library.ts'

export type Fields = {
  content: string
  description: string
  due_date: string
  /** Undefined until somebody, or nobody, is chosen. */
  person?: Person | null
}

type UnmadeAction = Fields & {
  id: string
  /** Its user closed the form, which otherwise opens again by itself. */
  isPutAside?: boolean
}

/** Where the device keeps what stood in the form of a new action when its user left it, or the page went away. */
export function unmadeAction() {
  // The form may outlast its user for a moment.
  const name = `unsaved:${library.actions.key}:new`
  return {
    read(): UnmadeAction | undefined {
      try {
        return JSON.parse(localStorage.getItem(name) ?? 'null') ?? undefined
      } catch {
        return undefined
      }
    },
    keep(action: UnmadeAction) {
      if (!action.content.trim() && !action.description.trim()) return
      try {
        localStorage.setItem(name, JSON.stringify(action))
      } catch {
        // Blocked or full: nothing can keep it.
      }
    },
    forget() {
      try {
        localStorage.removeItem(name)
      } catch {
        // Blocked: there is nothing to forget.
      }
    },
  }
}
