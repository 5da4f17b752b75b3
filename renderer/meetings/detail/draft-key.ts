import type { Meeting } from '#common/records/meeting.ts'
import { library } from '#renderer/data/library.ts'

/** Names what is typed in one field of a meeting, for its user alone. */
export const draftKey = ({ id }: Pick<Meeting, 'id'>, field: string) => `${library.meeting(id).key}:${field}`
