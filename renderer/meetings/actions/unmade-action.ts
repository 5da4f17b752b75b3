import type { ActionItem } from '#common/records/action-item.ts'
import type { Person } from '#common/records/person.ts'
import { deviceMemory } from '#renderer/data/device-memory.ts'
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
  /** As what it may have been made already. */
  sent?: Partial<ActionItem>
  /** Its user closed the form, which otherwise opens again by itself. */
  isPutAside?: boolean
}

/** Where the device keeps what stood in the form of a new action when its user left it, or the page went away. */
export function unmadeAction() {
  // The form may outlast its user for a moment.
  const { read, write, forget } = deviceMemory<UnmadeAction>(`unsaved:${library.actions.key}:new`)
  return {
    read,
    keep(action: UnmadeAction) {
      if (action.content.trim() || action.description.trim()) write(action)
    },
    forget,
  }
}
