import type { LinkedPlatform } from '#common/meeting-hosts.ts'

/** A meeting that the assistant can join, by its one canonical address. */
export type MeetingLink = { source: LinkedPlatform; url: string }

export const meetingNames: Record<LinkedPlatform, string> = {
  google_meet: 'Google Meet',
  teams: 'Microsoft Teams',
  zoom: 'Zoom',
}

type Form = {
  source: LinkedPlatform
  host: RegExp
  path: RegExp
  /** The one part of the query that lets somebody in. */
  key?: string
  canonical?: (path: string) => string
}

const forms: Form[] = [
  {
    source: 'google_meet',
    host: /^meet\.google\.com$/,
    path: /^\/[a-z]{3}-[a-z]{4}-[a-z]{3}$/i,
    canonical: (path) => path.toLowerCase(),
  },
  { source: 'teams', host: /^teams\.(microsoft|live)\.com$/, path: /^\/meet\/\d{10,20}$/, key: 'p' },
  {
    source: 'teams',
    host: /^teams\.microsoft\.com$/,
    path: /^\/l\/meetup-join\/19(:|%3a)meeting_[\w%.-]+(@|%40)thread\.v2\/0$/i,
    key: 'context',
    canonical: (path) =>
      path.replace(/19(:|%3a)meeting_/i, '19%3ameeting_').replace(/(@|%40)thread\.v2/i, '%40thread.v2'),
  },
  {
    source: 'zoom',
    host: /^([a-z\d]([a-z\d-]*[a-z\d])?\.)*zoom\.(us|com)$/,
    path: /^\/(j\/\d{9,11}|wc\/\d{9,11}\/join)$/,
    key: 'pwd',
    canonical: (path) => `/j/${path.match(/\d+/)}`,
  },
]

const longest = 4096

/** Recognises the address of a meeting, and nothing around it. */
export function meetingLink(text: string): MeetingLink | null {
  const address = text.length <= longest ? URL.parse(text.trim()) : null
  if (address?.protocol !== 'https:' || address.username || address.password || address.port) return null
  const path = address.pathname.replace(/\/$/, '')
  const form = forms.find((form) => form.host.test(address.hostname) && form.path.test(path))
  if (!form) return null
  const { source, key = '', canonical = (path) => path } = form
  const [value, ...others] = address.searchParams.getAll(key)
  // Which of two passwords is meant, nobody knows.
  if (others.length) return null
  const link = new URL(`https://${address.hostname}${canonical(path)}`)
  if (key && value) link.searchParams.set(key, value)
  return { source, url: link.href }
}

/** The first meeting's address in a text, such as a whole invitation. */
export function meetingLinkInText(text: string) {
  const plain = text.replace(/&(amp|#0*38|#x0*26);/gi, '&')
  const whole = meetingLink(plain)
  if (whole) return whole
  for (const [address] of plain.matchAll(/https:\/\/[^\s<>"']*/gi)) {
    const link = meetingLink(address.replace(/[.,;!\])]+$/, ''))
    if (link) return link
  }
  return null
}

/** What somebody typed or pasted to invite the assistant; people leave out the "https://". */
export function meetingInviteLink(text: string) {
  const typed = text.trim()
  const hasScheme = /^[a-z][a-z\d+.-]*:/i.test(typed)
  return meetingLinkInText(typed) ?? meetingLink(hasScheme ? typed : `https://${typed}`)
}

/** What the field for a link shows of a text: of a whole invitation only its link. */
export function meetingInviteInput(text: string) {
  return /\s/.test(text.trim()) ? (meetingLinkInText(text)?.url ?? text) : text
}
