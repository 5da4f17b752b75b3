import { t } from '../texts.ts'
import { longestToken } from './recording-auth-requests.ts'
import type { RecordingParts } from './recording-parts.ts'
import { freshAccount } from './recording-state.ts'

type Fetch = typeof fetch

const patience = 10_000

/** The service gave no answer, which says nothing about the user. */
class Unreachable extends Error {}

/** Whose token it is: as the service says or, while it can't be reached, as the token itself does. */
export async function findOwner(token: string, { apiUrl, fetch }: { apiUrl: string; fetch: Fetch }) {
  async function read(address: string, headers?: Record<string, string>) {
    const noAnswer = (cause: unknown) => {
      throw new Unreachable('No answer', { cause })
    }
    const request = fetch(address, { headers, signal: AbortSignal.timeout(patience) })
    const answer = await request.catch(noAnswer)
    if (answer.status >= 500) return noAnswer(answer.status)
    if (!answer.ok) throw new Error(`Answer ${answer.status}`)
    // Where a network wants its own sign-in first, another page comes in the answer's place.
    return (await answer.json().catch(noAnswer)) as Record<string, unknown>
  }

  try {
    const { supabase_url, supabase_anon_key } = await read(`${apiUrl}/config`)
    const user = await read(`${supabase_url}/auth/v1/user`, {
      Authorization: `Bearer ${token}`,
      apikey: String(supabase_anon_key),
    })
    if (typeof user.id === 'string' && user.id) return user.id
  } catch (error) {
    const subject = error instanceof Unreachable && subjectOf(token)
    if (subject) return subject
  }
  throw new Error(t('Recording sign-in unavailable'))
}

function subjectOf(token: string) {
  try {
    const claims: unknown = JSON.parse(Buffer.from(token.split('.')[1] ?? '', 'base64url').toString())
    const subject = (claims as { sub?: unknown } | null)?.sub
    return typeof subject === 'string' ? subject : undefined
  } catch {
    return undefined
  }
}

/** Takes the page's session over for recording. Of several at once only the newest counts. */
export function createSessionHandover(
  parts: RecordingParts,
  {
    fetch,
    switchOwner,
    ready,
  }: {
    fetch: Fetch
    /** Resolves once notices are kept for that user. */
    switchOwner: (owner: string | undefined) => Promise<void>
    /** Somebody is signed in, and recording knows it. */
    ready: () => void
  },
) {
  const { apiUrl, state, controller, engine, detection, access } = parts
  let version = 0

  function forgetAccount() {
    Object.assign(state, freshAccount())
    engine.forgetUser()
    access.closePermissionGuide()
    if (controller.phase === 'idle') engine.audioOnly()
    detection.detector.reset()
    detection.autoSource.reset()
  }

  /** Rejects when the token isn't accepted; the session before it then stays. */
  return async function setRecordingSession(token: unknown) {
    version += 1
    const own = version
    if (token !== null && (typeof token !== 'string' || token.length > longestToken))
      throw new Error(t('Invalid recording session'))
    const session = token === null ? null : { token, owner: await findOwner(token, { apiUrl, fetch }) }
    if (own !== version) return
    state.agendaRequest?.abort()
    // Out of date, not failed: nothing may follow from its end.
    state.agendaRequest = null
    if (session?.owner !== controller.session?.owner) forgetAccount()
    await switchOwner(session?.owner)
    if (own !== version) return
    await controller.setSession(session)
    if (own === version && session) ready()
  }
}
