import type { LiveMeetingReference } from '../records/references.ts'
import { linkTitle } from './references.ts'

/** Opens a question about a meeting in progress with a header that names the meeting. */
export function liveMeetingContent(
  { id, title, source }: Omit<LiveMeetingReference, 'kind'>,
  content: string,
) {
  return `[Live: ${linkTitle(title)}](meeting:${id}?source=${source || 'desktop'})\n\n${content}`
}

/** Takes that header off a message again; without one the content comes back as it is. */
export function splitLiveMeetingReference(content: string): {
  reference: LiveMeetingReference | null
  content: string
} {
  const match = /^\[Live: ([^\]\r\n]+)\]\(meeting:([\da-f-]{36})\?source=([^\s)]+)\)\r?\n\r?\n/i.exec(content)
  const [header, title, id, source] = match ?? []
  if (!header || !title || !id || !source) return { reference: null, content }
  return { reference: { kind: 'meeting', id, title, source }, content: content.slice(header.length) }
}

/** Appends a link to the meeting, unless the text links it already. */
export function withMeetingReference(
  text: string,
  meeting: { id: string; title: string } | null | undefined,
) {
  if (!meeting) return text
  const linked = [...text.matchAll(/\[[^\]]*\]\(meeting:([^?\s)]+)(?:\?[^)]*)?\)/g)]
  if (linked.some(([, id]) => id === meeting.id)) return text
  return `${text}\n\n[${linkTitle(meeting.title)}](meeting:${meeting.id})`
}
