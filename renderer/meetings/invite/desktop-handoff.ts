import { account } from '#renderer/data/account.ts'

/** A recording that the page asks the desktop app for. */
export type DesktopHandoff = {
  /** Tells whether the app took the request, as soon as that is certain. Call it once the page's own part is done. */
  confirm: () => Promise<boolean>
  /** The request no longer counts; a confirmed one then wasn't taken. */
  cancel: () => void
}

/** How long the system may take to bring the app to the front. */
const takingTime = 2_500

/** Asks the desktop app to record: the calendar's event, or without one at once. Call it within the user's click. */
export function handoffDesktopRecording(event?: string): DesktopHandoff {
  const watching = new AbortController()
  const { signal } = watching
  const ended = Promise.withResolvers<boolean>()
  const end = (isTaken: boolean) => {
    watching.abort()
    ended.resolve(isTaken)
  }
  // The link itself gives no answer. Whatever takes it comes in front of the page.
  let isLeft = false
  window.addEventListener('blur', () => (isLeft = true), { signal })
  document.addEventListener('visibilitychange', () => (isLeft ||= document.hidden), { signal })

  const query = new URLSearchParams({
    owner: account().id ?? '',
    ...(event && { event }),
    request: crypto.randomUUID(),
    expires: String(Date.now() + 120_000),
  })
  window.location.assign(`korvel-bots://${event ? 'calendar-recording' : 'record'}?${query}`)

  return {
    confirm() {
      setTimeout(() => end(isLeft), takingTime)
      return ended.promise
    },
    cancel: () => end(false),
  }
}
