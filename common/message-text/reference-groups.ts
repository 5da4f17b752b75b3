import type { ReferenceGroup } from '../records/references.ts'

/** Reads a link target that names several meetings or action items. */
export function parseReferenceGroup(target: string): ReferenceGroup | null {
  const match = /^(meetings|action-items):([a-z\d-]+(?:,[a-z\d-]+)*)$/i.exec(target)
  const [, kind, ids = ''] = match ?? []
  if (kind !== 'meetings' && kind !== 'action-items') return null
  return { kind, ids: [...new Set(ids.split(','))] }
}

/** The label is stored inside the message, so it is English in every language. */
export function groupLabel({ kind, ids }: ReferenceGroup) {
  const word = kind === 'meetings' ? 'meeting' : 'action'
  return `${ids.length} ${word}${ids.length === 1 ? '' : 's'}`
}

/** Reads a link target that names a person; bots write these, people don't. */
export function parsePersonReference(target: string) {
  return /^person:([a-z\d-]+)$/i.exec(target)?.[1] ?? null
}
