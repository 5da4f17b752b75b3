export type LinkedPlatform = 'google_meet' | 'teams' | 'zoom'

const hosts: Record<string, LinkedPlatform> = {
  'meet.google.com': 'google_meet',
  'teams.microsoft.com': 'teams',
  'teams.live.com': 'teams',
  'teams.cloud.microsoft': 'teams',
}

/** Whose meeting a link leads to. Slack's and WhatsApp's calls have no links. */
export function urlPlatform(link: string | undefined): LinkedPlatform | undefined {
  const host = link && URL.parse(link)?.hostname
  if (!host) return undefined
  return /(^|\.)zoom\.(us|com)$/.test(host) ? 'zoom' : Object.hasOwn(hosts, host) ? hosts[host] : undefined
}
