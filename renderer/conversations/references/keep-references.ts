import { defaultUrlTransform } from 'react-markdown'
import { parsePersonReference, parseReferenceGroup } from '#common/message-text/reference-groups.ts'
import { parseReference } from '#common/message-text/references.ts'

/** The markdown renderer's `urlTransform`: links into the app pass, all others lose what could run. */
export function keepReferences(target: string) {
  const isReference = parsePersonReference(target) || parseReferenceGroup(target) || parseReference(target)
  return isReference ? target : defaultUrlTransform(target)
}
