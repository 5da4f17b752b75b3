import type { Bot } from '#common/records/bot.ts'
import type { MeetingNotificationItem } from '#common/records/meeting-notification-item.ts'
import { watchEvents, watchUpdates } from '#renderer/data/events.ts'
import { withNamedLock } from '#renderer/data/named-lock.ts'
import { t } from '#renderer/data/texts.ts'
import { publishWebSounds, viewedMeeting } from '#renderer/data/web-notifications.ts'
import { createMessageNotifier } from './message-notifier.ts'
import type { NoticeSound } from './notice-sound.ts'
import type { NoticeAppearance } from './show-notice.tsx'
import { createUnreadIcon } from './unread-icon.ts'
import { createViewChannel } from './view-channel.ts'
import {
  isOpen,
  matchesView,
  passOver,
  pruneReceipts,
  readWebNotificationState,
  takeNotice,
  type View,
  type WebNotice,
  type WebNotificationState,
} from './web-notification-state.ts'

type Options = {
  owner: string
  read: <Answer>(path: string) => Promise<Answer>
  sound: NoticeSound
  /** Shows a notice inside the page. */
  show: (notice: WebNotice, appearance: NoticeAppearance) => void
  /** Takes it away again, if it is still there. */
  hide: (key: string) => void
  attention: {
    /** Whether this tab is the one that the user has in front. */
    isPageInFront: () => boolean
    /** … and nothing lies over its main view. */
    isMainViewWatched: () => boolean
  }
}

const noView: View = { bot: null, meeting: null }

/** Browsers tell their other processes of a change a moment later: until then no other tab may decide. */
const storageDelay = 100

/** Tells a user inside the page what is new. All their tabs share what was told, and never tell it twice. */
export function createWebNotifications({ owner, read, sound, show, hide, attention }: Options) {
  const key = `korvel:web-notifications:${owner}`
  const listening = new AbortController()
  const { signal } = listening
  const markIcon = createUnreadIcon()
  const channel = createViewChannel(key, view)
  let bots: readonly Bot[] = []
  let viewedBot: string | null = null

  /** Where the browser stores nothing for this page, its tabs know only what they told themselves. */
  let unstored: string | undefined
  function state() {
    try {
      return readWebNotificationState(unstored ?? localStorage.getItem(key))
    } catch {
      return readWebNotificationState(null)
    }
  }
  function store(next: string) {
    try {
      localStorage.setItem(key, next)
    } catch {
      unstored = next
    }
  }
  /** Every key press asks for it, too often to read the whole state. */
  let hasSounds = state().enabled

  function stateChanged({ enabled }: WebNotificationState) {
    hasSounds = enabled
    publishWebSounds()
  }

  /** Changes what all tabs know, one tab at a time. Gives nothing once this tab has closed. */
  function change<Result>(update: (state: WebNotificationState) => Result) {
    return withNamedLock(key, async () => {
      if (signal.aborted) return undefined
      const next = state()
      const result = update(next)
      pruneReceipts(next, Date.now())
      store(JSON.stringify(next))
      stateChanged(next)
      await new Promise((resolve) => setTimeout(resolve, storageDelay))
      return result
    })
  }

  /** What stands in this tab's main view. */
  const shown = (): View => ({ bot: viewedBot, meeting: viewedMeeting(owner) })

  /** What the user is looking at in this tab. */
  function view() {
    return !signal.aborted && attention.isMainViewWatched() ? shown() : noView
  }

  /** Mostly it isn't even shown, and a look for what lies over the page goes through all of it. */
  const isViewed = (matches: (view: View) => boolean) => matches(shown()) && matches(view())

  async function viewed(notice: WebNotice) {
    const matches = (view: View) => matchesView(notice, view)
    return isViewed(matches) || (await channel.isShownElsewhere(matches)) || isViewed(matches)
  }

  function clearViewed() {
    // Mostly nothing waits, and the look takes its time.
    if (!Object.values(state().receipts).some(({ pending }) => pending)) return
    const current = view()
    const isSeen = ({ notice, pending }: WebNotificationState['receipts'][string]) =>
      pending && matchesView(notice, current)
    if (!Object.values(state().receipts).some(isSeen)) return
    change(({ receipts }) => {
      for (const receipt of Object.values(receipts).filter(isSeen)) {
        receipt.pending = false
        hide(receipt.notice.key)
      }
    }).catch(() => {
      // The next look clears them.
    })
  }

  async function receive(notice: WebNotice, appearance: NoticeAppearance = {}) {
    if (signal.aborted) return
    const isViewed = await viewed(notice)
    const due = await change((state) =>
      takeNotice(state, notice, {
        isViewed,
        isInFront: attention.isPageInFront(),
        isAudible: sound.isRunning(),
        now: Date.now(),
      }),
    )
    if (signal.aborted) return
    if (due?.shows) show(notice, appearance)
    if (due?.chimes) sound.chime()
  }

  async function readMeetingNotices() {
    const items = await read<MeetingNotificationItem[]>('/meeting-notifications')
    const notices = items
      .filter(({ kind }) => kind !== 'failed')
      .map(
        ({ id, revision, title }): WebNotice => ({
          key: `meeting:${id}:${revision}`,
          kind: 'meeting',
          target: id,
          time: Date.now(),
          title,
          body: t('Meeting notes and action items are ready.'),
        }),
      )
    const isFirstVisit = await change((state) => passOver(state, notices))
    if (isFirstVisit) return
    const known = state()
    for (const notice of notices) if (isOpen(known, notice)) await receive(notice)
  }

  async function setSounds(enabled: boolean) {
    if (enabled) await sound.resume()
    await change((state) => {
      state.enabled = enabled
    })
    if (enabled && !signal.aborted) sound.chime()
  }

  /** A page that was opened with sounds on can be heard from the user's first touch. */
  function resumeSound() {
    if (hasSounds && !sound.isRunning()) sound.resume().catch(() => {})
  }

  addEventListener('focus', clearViewed, { signal })
  document.addEventListener('visibilitychange', clearViewed, { signal })
  addEventListener('storage', (event) => event.key === key && stateChanged(state()), { signal })
  for (const touch of ['pointerdown', 'pointerup', 'keydown']) {
    addEventListener(touch, resumeSound, { signal, capture: true })
  }

  const notifier = createMessageNotifier(
    owner,
    read,
    ({ id, bot, title, body, color, avatar }) =>
      receive(
        { key: `message:${id}`, kind: 'message', target: bot, time: Date.now(), title, body },
        { color, avatar },
      ),
    { bots: () => bots, viewed: (bot) => isViewed((view) => view.bot === bot) },
  )
  const unwatchMessages = watchEvents(notifier.event)
  const unwatchMeetings = watchUpdates(
    readMeetingNotices,
    ({ user_id, event_type }) => user_id === owner && ['meetings', 'recordings'].includes(event_type),
    true,
  )

  return {
    state,
    soundsEnabled: () => hasSounds,
    setSounds,
    clearViewed,
    receive,
    setBots(next: readonly Bot[]) {
      bots = next
    },
    /** Whose conversation is on screen. */
    setBot(bot: string | null) {
      viewedBot = bot
      clearViewed()
    },
    setUnreadMessages: markIcon,
    close() {
      listening.abort()
      markIcon(false)
      unwatchMessages()
      unwatchMeetings()
      notifier.close()
      channel.close()
      sound.close().catch(() => {})
    },
  }
}

export type WebNotifications = ReturnType<typeof createWebNotifications>
