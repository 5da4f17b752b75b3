/** What the gallery's screens read from the service, by path without its query. */
const answers = new Map<string, unknown>([
  ['/config', { supabase_url: 'http://pretended.invalid', supabase_anon_key: 'none' }],
])

/** Screens that read their records themselves show these. All else fails, as without a connection. */
export function pretend(path: string, answer: unknown) {
  answers.set(path, answer)
}

const send = globalThis.fetch

globalThis.fetch = async (input, init) => {
  const { pathname, search } = new URL(input instanceof Request ? input.url : input, location.href)
  const path = [...answers.keys()].find((known) => pathname.endsWith(known))
  if (!path) return send(input, init)
  // Lists are read page by page.
  const isLater = Number(new URLSearchParams(search).get('offset')) > 0
  return Response.json(isLater ? [] : answers.get(path))
}
