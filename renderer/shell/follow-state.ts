import { conversationOnView, findMainBot } from '#renderer/app/places.ts'
import { watchState } from '#renderer/app/watch-state.ts'
import { isMainViewWatched } from '#renderer/conversations/notifications/page-attention.ts'
import { subscribePhoneLayout } from '#renderer/data/platform.ts'
import type { App } from './create-app.ts'

/** What follows from where the user goes, whichever way they came. Ends with the returned function. */
export function followState({
  store,
  services,
  attachments,
  get,
  set,
  owner,
  fail,
  botList,
  settings,
  navigation,
  sending,
}: App) {
  /** A place forgets what was searched in the one before. */
  function arrive() {
    const { section } = get()
    navigation.closeLibrarySearch()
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

  function leaveBot() {
    set({ exchangePeer: null, typingSubmission: null, voicePending: null })
  }

  /** Another conversation, or another message of it. Its view reads the new one's as soon as it shows. */
  function leaveConversation() {
    set({ runs: [], jobs: [], reply: null })
  }

  /** Only a conversation that is on view counts as read; in the library the bot is merely the recipient. */
  function readConversation() {
    const { section, selected } = get()
    if (section === 'bots' && selected && owner()) void navigation.markRead(selected)
  }

  /** What arrives while the user looks at the conversation is read, too. */
  function readNewMessages() {
    const bot = conversationOnView(get())
    const isUnread = get().storedBots.some(({ id, unread }) => id === bot && unread > 0)
    if (bot && isUnread && isMainViewWatched()) void navigation.markRead(bot)
  }

  function tellView() {
    const context = { owner: owner(), bot: conversationOnView(get()) }
    services.desktop?.setNotificationContext?.(context).catch(() => {})
  }

  /** The Apps screen opens on a connector, or leads back to the settings, only this once. */
  function leaveApps() {
    if (get().modal !== 'plugins') set({ returnedConnector: null, appsFromSettings: false })
  }

  function readAccount() {
    void settings.sync()
    if (owner()) botList.refresh().catch(fail)
  }

  /** A sign-out deselects the bot; the list it has emptied must not come back meanwhile. */
  function readWithBot() {
    if (get().selected) readAccount()
  }

  const languageChanged = () => void settings.sync()
  addEventListener('languagechange', languageChanged)
  addEventListener('focus', readNewMessages)
  const endings = [
    watchState(store, ({ section, activeMeeting }) => [owner(), section, activeMeeting?.id], arrive),
    subscribePhoneLayout(arrive),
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
    watchState(store, ({ selected }) => [selected], leaveBot),
    watchState(store, ({ selected, messageTarget }) => [selected, messageTarget?.id], leaveConversation),
    watchState(
      store,
      ({ section, selected, messageTarget }) => [section === 'bots' && selected, messageTarget],
      readConversation,
    ),
    watchState(store, ({ storedBots }) => [storedBots], readNewMessages),
    watchState(store, (state) => [owner(), conversationOnView(state)], tellView),
    watchState(store, ({ modal }) => [modal], leaveApps),
    watchState(store, ({ session }) => [session], readAccount),
    watchState(store, ({ selected }) => [selected], readWithBot),
    attachments.subscribe(({ outgoing }) => {
      for (const { id, status } of outgoing) if (status === 'error') sending.endDictation(id)
    }),
    () => {
      removeEventListener('languagechange', languageChanged)
      removeEventListener('focus', readNewMessages)
    },
  ]
  return () => {
    for (const end of endings) end()
  }
}
