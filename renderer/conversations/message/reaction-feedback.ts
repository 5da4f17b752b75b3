import { mobileFeedback } from '#renderer/kit/phone/mobile-feedback.ts'

/** Calls `notify` when a reaction comes while it is being watched; not for what was there before. */
export function createReactionFeedback(notify: () => void) {
  let lastEmoji: string | null = null
  let wasActive = false

  return function observe(emoji: string | null | undefined, active: boolean) {
    const next = emoji || null
    const hasCome = active && wasActive && next !== null && next !== lastEmoji
    lastEmoji = next
    wasActive = active
    if (hasCome) notify()
  }
}

const shortestInterval = 100
let lastFeedback = Number.NEGATIVE_INFINITY

/** The tick of a bot's reaction. Several that come together are felt as one. */
export function incomingReactionFeedback() {
  const now = performance.now()
  if (now - lastFeedback < shortestInterval) return
  lastFeedback = now
  mobileFeedback()
}
