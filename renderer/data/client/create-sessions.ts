import type { Session } from '@supabase/auth-js'
import type { DesktopBridge } from '#bridge/contract.ts'
import { ownSignOut } from '../own-sign-out.ts'
import { createRecordingAuthBridge } from '../recording-auth.ts'
import { timeLimits, within } from '../time-limits.ts'
import { connectionError } from './backend-fetch.ts'
import type { Backend } from './create-backend.ts'

type SessionListener = (session: Session | null) => unknown

/** Who is signed in: found out at the start, told to whoever listens, and renewed where a service refuses it. */
export function createSessions(supabase: () => Backend, desktop: Partial<DesktopBridge> | undefined) {
  const listeners = new Set<SessionListener>()
  let session: Session | null = null
  let isKnown = false
  /** By the user's own wish. */
  let hasSignedOut = false

  /** Finds out who is signed in, and tells of that and of every change from then on. */
  async function begin() {
    session = await readSession()
    isKnown = true
    const { auth } = supabase()
    const handOver = createRecordingAuthBridge(auth, desktop)
    // A session that was refused ends no recording: its user signs in again, and it is sent then.
    listeners.add((current) => (current || hasSignedOut) && handOver(current))
    announce(session)
    auth.onAuthStateChange((event, changed) => {
      // The first event repeats what was just read, and is empty when an outage prevents a refresh.
      if (event === 'INITIAL_SESSION') return
      // Another tab renewed the session of who was signed in before, and tells of it late.
      const isOfAnother = session !== null && changed !== null && changed.user.id !== session.user.id
      if (event === 'TOKEN_REFRESHED' && isOfAnother) return
      const known = session?.user.id
      // The client also repeats and renews the session of whoever is signed in, which undoes no sign-out.
      if (changed && changed.user.id !== known) ownSignOut(changed.user.id).forget()
      if (!changed && known && ownSignOut(known).read()) ownSignOut(known).write('done')
      announce(changed)
    })
  }

  function announce(changed: Session | null) {
    session = changed
    if (session) hasSignedOut = false
    for (const listener of listeners) tell(listener)
  }

  /** Nobody waits for a listener: the auth client holds its own work back until this returns. */
  function tell(listener: SessionListener) {
    const told = (async () => listener(session))()
    told.catch((error: unknown) => console.warn('The new session could not be taken over:', error))
  }

  /** Calls `listener` with the session once it is known, and with every later one. */
  function onSession(listener: SessionListener) {
    listeners.add(listener)
    if (isKnown) tell(listener)
    return () => {
      listeners.delete(listener)
    }
  }

  /** Ends the session on this device. */
  function signOut() {
    hasSignedOut = true
    if (session) ownSignOut(session.user.id).write('begun')
    return supabase().auth.signOut({ scope: 'local' })
  }

  /** The current session; null when signed out. A token that still holds is used while its renewal hangs. */
  async function readSession() {
    const { auth, renewAgain } = supabase()
    const holds = session?.expires_at !== undefined && session.expires_at * 1000 > Date.now()
    if (!holds) renewAgain()
    const read = await within(timeLimits.session, auth.getSession().then(sessionIn), () => {
      if (holds) return session
      throw connectionError()
    })
    // A sign-in in another tab is told before its session can be read from the storage that the tabs share.
    return read ?? session
  }

  /** The session that has taken the refused one's place, here or in another tab. */
  async function readNewer(refused: Session) {
    const known = await readSession()
    return known?.access_token === refused.access_token ? null : known
  }

  /**
   * Renews a session whose token a service refuses. Null when there is nothing newer: where the auth service takes the
   * token, the other one is at fault and would refuse a new one too; where nobody does, the session ends.
   */
  async function replaceSession(refused: Session) {
    const { auth } = supabase()
    const isRefused = (await auth.getUser(refused.access_token)).error !== null
    const known = await readNewer(refused)
    if (known || !isRefused) return known
    const { error } = await within(timeLimits.session, auth.refreshSession(), () => {
      throw connectionError()
    })
    if (isOutage(error)) throw connectionError(error)
    const renewed = await readNewer(refused)
    if (!renewed) await auth.signOut({ scope: 'local' })
    return renewed
  }

  async function sendWhileSignedIn(
    current: Session | null,
    send: (session: Session | null) => Promise<Response>,
  ) {
    const answer = await send(current)
    if (answer.status !== 401 || !current) return answer
    const renewed = await replaceSession(current)
    if (!renewed) return answer
    if (renewed.user.id !== current.user.id) throw new Error('Account changed')
    return send(renewed)
  }

  return { current: () => session, begin, onSession, signOut, readSession, sendWhileSignedIn }
}

type SessionRead = Awaited<ReturnType<Backend['auth']['getSession']>>

/**
 * What the auth client read: nothing when the session is refused, which is no refusal of whatever waits for it. Of an
 * outage it tells no more than the status, so people get our own words for it.
 */
function sessionIn({ data, error }: SessionRead) {
  if (isOutage(error)) throw connectionError(error)
  return data.session
}

const isOutage = (error: Error | null) => error?.name === 'AuthRetryableFetchError'
