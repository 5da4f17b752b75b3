import type { ThreadEvent } from '#common/records/thread-event.ts'
import { createMessageNotifier } from '#renderer/conversations/notifications/message-notifier.ts'
import { withDesktopLook } from '#renderer/conversations/notifications/notification-avatar.ts'
import { isMainViewWatched } from '#renderer/conversations/notifications/page-attention.ts'
import { connectEvents, watchEvents, watchUpdates } from '#renderer/data/events.ts'
import { createMeetingFailureAlerts } from '#renderer/data/meeting-failure-alerts.ts'
import { subscribePhoneLayout } from '#renderer/data/platform.ts'
import { createRecordingRemovalAlerts } from '#renderer/data/recording-removal-alerts.ts'
import { chatRefreshKind } from './conversation-refresh.ts'
import type { App } from './create-app.ts'
import { conversationOnView, findMainBot } from './places.ts'
import { watchState } from './watch-state.ts'

const botEvents = ['bots', 'messages', 'runs', 'jobs', 'account']
const agendaEvents = ['calendar', 'meetings', 'recordings', 'recording-preferences', 'account', 'settings']

/** Whether the desktop app's tray has to read its agenda again. */
export function refreshesRecordingAgenda({ event_type }: ThreadEvent) {
  return agendaEvents.includes(event_type)
}

/** Which bots a batch of live events concerns; null when all of them. */
export function affectedBots(batch: readonly ThreadEvent[] | null) {
  const concernsAll = ({ bot_id, event_type, operation }: ThreadEvent) =>
    !bot_id || event_type === 'account' || (event_type === 'bots' && operation === 'DELETE')
  if (!batch || batch.some(concernsAll)) return null
  return [...new Set(batch.flatMap(({ bot_id, peer_bot_id }) => [bot_id, peer_bot_id]))].filter(
    (id): id is string => Boolean(id),
  )
}

/** Keeps the state in step with the service while somebody is signed in. Ends with the returned function. */
export function followService({
  store,
  services,
  get,
  set,
  fail,
  botList,
  conversation,
  settings,
  navigation,
}: App) {
  const { api, desktop } = services
  const owner = () => get().session?.user.id

  function refreshAfter(batch: readonly ThreadEvent[] | null) {
    const bots = affectedBots(batch)
    const { selected } = get()
    const concernsSelected = selected && (!bots || bots.includes(selected))
    return Promise.all([
      botList.refresh(bots ?? undefined).catch(fail),
      concernsSelected && conversation.refreshBot(selected, chatRefreshKind(batch)).catch(fail),
    ])
  }

  /** What belongs to one signed-in user, whatever happens to the token. */
  function followUser() {
    const { session } = get()
    if (!session) return
    const client = services.backend()
    const failures = createMeetingFailureAlerts(api, services.meetingFailed)
    const removals = createRecordingRemovalAlerts(api, services.recordingRemoved)
    const notifier = desktop?.notifyMessage && createDesktopNotifier(session.user.id)
    const endings = [
      notifier ? watchEvents(notifier.event) : () => {},
      notifier?.close ?? (() => {}),
      connectEvents(client, session),
      watchEvents((event) => {
        failures.event(event)
        removals.event(event)
      }),
      failures.close,
      removals.close,
      watchUpdates(refreshAfter, ({ event_type }) => botEvents.includes(event_type)),
      watchUpdates(
        () => settings.sync({ isAnswerToEvent: true }),
        ({ event_type }) => event_type === 'settings',
      ),
      watchUpdates(() => desktop?.refreshRecordingAgenda?.(), refreshesRecordingAgenda),
    ]
    return () => {
      for (const end of endings) end()
    }
  }

  /** Tells the main process of new messages; it decides how they are shown. */
  function createDesktopNotifier(user: string) {
    return createMessageNotifier(
      user,
      api,
      async (notification) => desktop?.notifyMessage?.(await withDesktopLook(notification)),
      {
        bots: () => get().storedBots,
        viewed: (bot) => conversationOnView(get()) === bot && isMainViewWatched(),
      },
    )
  }

  /** Another conversation, or another message of it. Its view reads the new one's as soon as it shows. */
  function leaveConversation() {
    set({ runs: [], jobs: [], reply: null })
  }

  /** Only a conversation that is on view counts as read; in the library the bot is merely the recipient. */
  function readConversation() {
    const { section, selected } = get()
    if (section === 'bots' && selected && owner()) navigation.markRead(selected)
  }

  /** Rules that hold wherever the user goes. */
  function arrive() {
    const { section } = get()
    set({ librarySearchOpen: false, librarySearch: '' })
    if (section === 'team' && !services.isPhone()) return set({ section: 'bots' })
    if (section !== 'bots') set({ mobileChatReturn: section })
    if (section === 'team' && owner()) botList.refresh().catch(fail)
  }

  /** In the library the composer writes to the main bot, or to the one that the user chose in it. */
  function chooseRecipient() {
    const { section, selected, storedBots, libraryRecipient } = get()
    if (section !== 'meetings' && section !== 'action-items') return
    const chosen = storedBots.find(({ id, hidden }) => id === libraryRecipient && !hidden)
    const recipient = chosen ?? findMainBot(storedBots)
    if (recipient && recipient.id !== selected) set({ selected: recipient.id })
  }

  /** What arrives while the user looks at the conversation is read, too. */
  function readNewMessages() {
    const bot = conversationOnView(get())
    const isUnread = get().storedBots.some(({ id, unread }) => id === bot && unread > 0)
    if (bot && isUnread && isMainViewWatched()) navigation.markRead(bot)
  }

  function readAccount() {
    void settings.sync()
    if (owner()) botList.refresh().catch(fail)
  }

  const languageChanged = () => void settings.sync()
  addEventListener('languagechange', languageChanged)
  addEventListener('focus', readNewMessages)
  const endings = [
    watchState(store, () => [owner()], followUser),
    watchState(store, ({ section, activeMeeting }) => [owner(), section, activeMeeting?.id], arrive),
    watchState(
      store,
      ({ section, libraryRecipient, selected, storedBots }) => [
        section,
        libraryRecipient,
        selected,
        storedBots,
      ],
      chooseRecipient,
    ),
    subscribePhoneLayout(arrive),
    watchState(
      store,
      (state) => [owner(), conversationOnView(state)],
      () => {
        const context = { owner: owner() ?? null, bot: conversationOnView(get()) }
        desktop?.setNotificationContext?.(context).catch(() => {})
      },
    ),
    watchState(
      store,
      ({ selected }) => [selected],
      () => set({ exchangePeer: null }),
    ),
    watchState(store, ({ session, selected }) => [session, selected], readAccount),
    watchState(store, ({ selected, messageTarget }) => [selected, messageTarget?.id], leaveConversation),
    watchState(
      store,
      ({ section, selected, messageTarget }) => [section === 'bots' && selected, messageTarget?.id],
      readConversation,
    ),
    services.onMessageAccepted(({ owner: sender, path }) => {
      const bot = /^\/bots\/([^/]+)/.exec(path)?.[1]
      if (!bot || sender !== owner()) return
      botList.refresh([bot]).catch(fail)
      conversation.refreshBot(bot, 'chat').catch(fail)
    }),
    watchState(store, ({ storedBots }) => [storedBots], readNewMessages),
    () => {
      removeEventListener('languagechange', languageChanged)
      removeEventListener('focus', readNewMessages)
    },
  ]
  return () => {
    for (const end of endings) end()
  }
}
