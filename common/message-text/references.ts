import type { Reference } from '../records/references.ts'

/** A title inside a link must not end it early. */
export function linkTitle(title: string) {
  return title.replace(/[[\]\r\n]/g, ' ')
}

/** Reads the target of a markdown link; null when it is no reference. */
export function parseReference(href: string): Reference | null {
  const match = /^(meeting|action-item|bot):([^?\s]+)(?:\?([\s\S]*))?$/.exec(href)
  if (!match) return null
  const [, kind, id = '', query = ''] = match
  const values = new URLSearchParams(query)
  return {
    kind: kind as Reference['kind'],
    id,
    title: '',
    source: values.get('source') ?? '',
    meetingId: values.get('meeting') ?? '',
  }
}

/** Writes a reference as the markdown link that messages carry. */
export function referenceText({ kind, id, title, source, meetingId }: Reference) {
  const query = new URLSearchParams()
  if (source) query.set('source', source)
  if (meetingId) query.set('meeting', meetingId)
  const suffix = query.size ? `?${query}` : ''
  return `[${linkTitle(title)}](${kind}:${id}${suffix})`
}

const referenceLink = /\[([^\]]+)\]\(((?:meeting|action-item|bot):[^?\s)]+(?:\?[^)]*)?)\)/g

/** Cuts a text at its reference links, in order. */
export function referenceParts(text: string): (string | Reference)[] {
  const parts: (string | Reference)[] = []
  let end = 0
  for (const link of text.matchAll(referenceLink)) {
    const [written, title = '', href = ''] = link
    const reference = parseReference(href)
    if (!reference) continue
    if (link.index > end) parts.push(text.slice(end, link.index))
    parts.push({ ...reference, title })
    end = link.index + written.length
  }
  if (end < text.length) parts.push(text.slice(end))
  return parts
}

/** Takes the reference links out of a text; lines that held nothing else go with them. */
export function splitReferences(value: string): { text: string; references: Reference[] } {
  const references: Reference[] = []
  const lines = value.split('\n').flatMap((line) => {
    const parts = referenceParts(line)
    const found = parts.filter((part) => typeof part !== 'string')
    for (const reference of found) {
      if (!references.some(({ kind, id }) => kind === reference.kind && id === reference.id)) {
        references.push(reference)
      }
    }
    const rest = parts.filter((part) => typeof part === 'string').join('')
    return found.length && !rest.trim() ? [] : [rest]
  })
  return { text: lines.join('\n'), references }
}
