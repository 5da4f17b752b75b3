/** A piece of news for the user. */
export type WebNotice = {
  /** The same in every tab. */
  key: string
  kind: 'message' | 'meeting'
  /** Id of the bot or the meeting. */
  target: string
  /** When the tab heard of it, in milliseconds. */
  time: number
  title: string
  body: string
}

type WebNotificationReceipt = {
  notice: WebNotice
  time: number
  /** The user hasn't looked at the notice's target since. */
  pending: boolean
  /** Whether it chimes has been decided. */
  sounded?: boolean
}

/** What all tabs of one user know together. */
export type WebNotificationState = {
  /** The meetings that were news before the user first came here have been passed over. */
  initialized: boolean
  /** Sounds are on. */
  enabled: boolean
  lastSound: number
  receipts: Record<string, WebNotificationReceipt>
}

/** What a tab shows. */
export type View = { bot: string | null; meeting: string | null }

const longestKept = 14 * 24 * 60 * 60_000
const mostKept = 4_096
const shortestSilence = 1_500

export function readWebNotificationState(stored: string | null): WebNotificationState {
  try {
    const state = JSON.parse(stored ?? '')
    if (state.receipts && typeof state.enabled === 'boolean') return state
  } catch {
    // Nothing that counts is stored.
  }
  return { initialized: false, enabled: false, lastSound: 0, receipts: {} }
}

export function matchesView({ kind, target }: WebNotice, { bot, meeting }: View) {
  return target === (kind === 'message' ? bot : meeting)
}

/** Forgets what is old. */
export function pruneReceipts(state: WebNotificationState, now: number) {
  const kept = Object.entries(state.receipts)
    .filter(([, { time }]) => time > now - longestKept)
    .sort(([, one], [, other]) => other.time - one.time)
  state.receipts = Object.fromEntries(kept.slice(0, mostKept))
}

/** At a user's first visit: what is old news by then is never announced. */
export function passOver(state: WebNotificationState, notices: readonly WebNotice[]) {
  if (state.initialized) return false
  state.initialized = true
  for (const notice of notices) {
    state.receipts[notice.key] = { notice, time: notice.time, pending: false, sounded: true }
  }
  return true
}

/** Whether taking this notice once more could still lead to anything. */
export function isOpen({ receipts, enabled }: WebNotificationState, { key }: WebNotice) {
  const receipt = receipts[key]
  return !receipt || (enabled && receipt.pending && !receipt.sounded)
}

type Situation = {
  /** Some tab shows the notice's target to the user. */
  isViewed: boolean
  /** This tab is the one in front. */
  isInFront: boolean
  /** This tab can be heard. */
  isAudible: boolean
  now: number
}

/** Records a notice and says what this tab is to do: over all tabs it is shown once and heard once at most. */
export function takeNotice(
  state: WebNotificationState,
  notice: WebNotice,
  { isViewed, isInFront, isAudible, now }: Situation,
) {
  const known = state.receipts[notice.key]
  const receipt = known ?? { notice, time: notice.time, pending: !isViewed }
  state.receipts[notice.key] = receipt
  if (isViewed) {
    receipt.pending = false
    receipt.sounded = true
  }
  const isDecided = !receipt.pending || receipt.sounded || !state.enabled || !isAudible
  if (!isDecided) receipt.sounded = true
  // The last sound may lie ahead: on a clock that was set back since.
  const chimes = !isDecided && Math.abs(now - state.lastSound) >= shortestSilence
  if (chimes) state.lastSound = now
  return { shows: !known && !isViewed && isInFront, chimes }
}
