import { forgetCachedRecords } from './cached-records.ts'
import { desktop } from './desktop.ts'
import { timeLimits, within } from './time-limits.ts'

/**
 * Loads the page anew, without what the device remembers of the service. That helps where another try doesn't: the
 * service has a newer page and no longer the rest of this one, or what an older version remembered can't be drawn.
 */
export async function startAfresh() {
  // Without a connection, a page that lacks a part is better than none. The desktop app has its page with it.
  if (!desktop && !(await isPageThere())) return
  await within(timeLimits.session, forgetCachedRecords(), () => {})
  location.reload()
}

async function isPageThere() {
  try {
    const signal = AbortSignal.timeout(timeLimits.session)
    return (await fetch(location.href, { method: 'HEAD', cache: 'no-store', signal })).ok
  } catch {
    return false
  }
}
