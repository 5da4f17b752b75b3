/**
 * The path of a request, built from its parts: `requestPath('bots', id, 'messages')`. Ids may come from a bot's
 * message or a service, so none of them may lead to another route than the one meant.
 */
export function requestPath(...parts: string[]) {
  return parts.map((part) => `/${encodePart(part)}`).join('')
}

function encodePart(part: string) {
  // Encoding leaves dots alone, and the platform resolves them like a folder's.
  if (['', '.', '..'].includes(part)) throw new Error('Invalid request path')
  return encodeURIComponent(part)
}

/** A service's address as paths are put behind it. */
export const withoutSlash = (address: string) => address.replace(/\/$/, '')
