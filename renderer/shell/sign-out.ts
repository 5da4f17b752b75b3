import { app } from '#renderer/app/app.ts'
import { signOut as endSession, readSession } from '#renderer/data/client.ts'
import { closeBrowser } from '#renderer/data/cloud-computer.ts'
import { ownSignOut } from '#renderer/data/own-sign-out.ts'

/** A cloud browser that doesn't close must not keep anybody signed in. */
const longestBrowserClose = 5_000

/** Ends the session on this device. The list goes at once, and comes back if the account stays signed in. */
export async function signOut() {
  const { account, bots, go, fail } = app()
  // It counts from now on, also for whoever closes the page before it is done.
  if (account.id) ownSignOut(account.id).write('begun')
  // The list goes first: out of one that is still there, another bot would be chosen.
  bots.setLeaving(true)
  bots.empty()
  go({ selected: null })
  const closed = closeBrowser().catch(() => {})
  await Promise.race([closed, new Promise((resolve) => setTimeout(resolve, longestBrowserClose))])
  // Another page of theirs was quicker, and somebody may have signed in since.
  if (account.signal.aborted) return
  const { error } = await endSession()
  // The device is signed out also when the service can't be told.
  if (!error || !(await readSession())) return
  fail(error)
  bots.setLeaving(false)
  await bots.refresh().catch(fail)
}
