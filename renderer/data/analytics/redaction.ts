import type { BuildSettings } from '#common/build-settings.ts'

type Settings = Pick<BuildSettings, 'webAppUrl' | 'analyticsProjectUrl'>

export const entryPath = '/desktop'

const localFile = /file:\/\/[^\s"'<>)]*/gi
/**
 * Whoever has the whole address of a stored file can read it. The file's name may hold single quotes and brackets. A
 * last bracket that wasn't opened there closes the text around the address.
 */
const keyOfAddress =
  /(https?:\/\/[^\s"<>?#]*)[?#](?:\([^\s"<>()]*\)|[^\s"<>])*?(?=(?:'?\){1,3}[.,:;]?)?(?:[\s"<>]|$))/gi
/** The user's photos, and what a bot's browser shows. Drawings are the app's own icons. */
const picture = /data:image\/(?!svg)[^\s"'<>)]*/gi
const sessionIdForm = /^[\da-f]{8}(-[\da-f]{4}){3}-[\da-f]{12}$/i

/** Keeps from the analytics service where the app lies on a user's disk, and the user's pictures and files. */
export function createRedaction({ webAppUrl, analyticsProjectUrl }: Settings) {
  /** Stands for every page of the app. */
  const entryAddress = webAppUrl + entryPath

  function publicAddress(address: string) {
    const file = URL.parse(address)?.pathname.split('/').at(-1)
    return file === undefined || file.endsWith('.html') ? entryAddress : `${webAppUrl}/desktop-assets/${file}`
  }

  /** A copy of a value, or of what `key` names in an object, without local addresses, pictures and keys to files. */
  function cleanDesktopProperties(value: unknown, key = ''): unknown {
    if (key.endsWith('pathname')) return entryPath
    if (typeof value === 'string')
      return value.replace(localFile, publicAddress).replace(keyOfAddress, '$1').replace(picture, 'data:,')
    if (Array.isArray(value)) return value.map((item) => cleanDesktopProperties(item))
    if (!isPlainObject(value)) return value
    return Object.fromEntries(
      Object.entries(value).map(([name, field]) => [name, cleanDesktopProperties(field, name)]),
    )
  }

  /** Where the analytics service shows a session and its recording. */
  function sessionLinks(sessionId: unknown, hasRecording: unknown) {
    if (typeof sessionId !== 'string' || !sessionIdForm.test(sessionId)) return {}
    return {
      session_activity_url: `${analyticsProjectUrl}/sessions/${sessionId}`,
      ...(hasRecording === true && { session_replay_url: `${analyticsProjectUrl}/replay/${sessionId}` }),
    }
  }

  return { entryAddress, cleanDesktopProperties, sessionLinks }
}

/** Other objects, like the event's date, have no fields of their own to copy. */
function isPlainObject(value: unknown): value is object {
  return typeof value === 'object' && value !== null && Object.getPrototypeOf(value) === Object.prototype
}
