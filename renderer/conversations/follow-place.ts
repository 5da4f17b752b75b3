import { conversationOnView } from '#renderer/app/place.ts'
import { endWith, watch } from '#renderer/app/watch.ts'
import { findMainBot, firstVisible } from '#renderer/data/bots.ts'
import { subscribePhoneLayout } from '#renderer/data/platform.ts'
import { t } from '#renderer/data/texts.ts'
import { arrival } from './composer-handle.ts'
import type { Conversations } from './conversations.ts'
import { isMainViewWatched } from './notifications/page-attention.ts'

/** What follows for the conversations from where the user goes, whichever way they came. */
export function followPlace(conversations: Conversations) {
  const { app, store, get, set, markRead, pinTranscript, voiceOf, isMobileComposerOpen } = conversations
  const { account, bots } = app
  const { signal } = account
  const follow = (select: () => readonly unknown[], act: () => unknown) =>
    watch([app.store, bots.store, store], signal, select, act)

  /** Somebody is always selected, unless the user's last bot has gone. */
  function selectBot() {
    const { list, isLoaded, isComplete } = bots.get()
    const { selected, section } = app.get()
    if (!isLoaded || (selected && (!isComplete || bots.find(selected)))) return
    const isUnasked = selected !== null && section === 'bots'
    arrival.isUnasked = isUnasked
    arrival.isFirst = selected === null
    app.set({ selected: firstVisible(list)?.id ?? null })
    if (!isUnasked) return
    // Its user has deleted it on another device. On a phone nothing else would tell the next conversation from it.
    app.showError(t('This bot is no longer available.'))
    if (app.isPhone()) app.go({ section: 'team' }, 'pop')
  }

  function arrive() {
    const { section } = app.get()
    if (section === 'team' && !app.isPhone()) return app.go({ section: 'bots' })
    if (section !== 'bots') app.set({ mobileChatReturn: section })
    if (section === 'team') bots.refresh().catch(app.fail)
  }

  /** Beside the conversation its details were welcome; a window that has become narrow would show nothing else. */
  function makeRoom() {
    if (app.isPhone()) app.set({ pane: false })
  }

  /** In the library the composer writes to the main bot, or to the one that the user chose in it. */
  function chooseRecipient() {
    const { section, selected } = app.get()
    if (section !== 'meetings' && section !== 'action-items') return
    const chosen = bots.find(get().libraryRecipient)
    const recipient = chosen && !chosen.hidden ? chosen : findMainBot(bots.get().list)
    if (recipient && recipient.id !== selected) app.set({ selected: recipient.id })
  }

  /** The view of the next one reads its runs and jobs. */
  function leaveBot() {
    app.set({ exchangePeer: null })
    set({ typingSubmission: null, runs: [], jobs: null, reply: null })
  }

  /** Where the search or a notice has led last. */
  let ledTo: object | undefined

  /** There the user begins anew. Whoever scrolls on, or comes back from a meeting that it links, keeps their reply. */
  function reachMessage() {
    const { messageTarget } = app.get()
    if (!messageTarget || messageTarget === ledTo) return
    ledTo = messageTarget
    set(({ reply }) => ({ reply: reply?.id === messageTarget.id ? reply : null }))
  }

  const hasUnread = () => Boolean(bots.find(app.get().selected)?.unread)

  /** Only a conversation that is on view counts as read; in the library the bot is merely the recipient. */
  function readConversation() {
    set({ staysUnread: false })
    const { section, selected } = app.get()
    if (section !== 'bots' || !selected || !account.id) return
    if (hasUnread()) {
      // Its transcript would else stand where it was left.
      pinTranscript()
      bots.change(selected, { unread: 0 })
    }
    void markRead(selected)
  }

  /** What arrives while the user looks at the conversation is read, too, and never shown as unread. */
  function readNewMessages() {
    const bot = bots.find(conversationOnView(app.get()))
    if (!bot || !(bot.unread > 0) || get().staysUnread || !isMainViewWatched()) return
    bots.change(bot.id, { unread: 0 })
    void markRead(bot.id)
  }

  /** Whoever has read on another device or in another window what they came back for reads on here. */
  function endMark() {
    if (!hasUnread()) set({ staysUnread: false })
  }

  /** On a phone the composer goes out of sight together with its conversation. The microphone must not stay on. */
  function endDictation() {
    const { section, selected, pane } = app.get()
    const isHidden = section === 'bots' ? pane : !isMobileComposerOpen()
    if (app.isPhone() && isHidden && selected && get().voiceBusy[selected]) voiceOf(selected).leave()
  }

  function tellView() {
    const context = { owner: account.id, bot: conversationOnView(app.get()) }
    app.desktop?.setNotificationContext?.(context).catch(() => {})
  }

  follow(() => [bots.get()], selectBot)
  follow(() => [app.get().section], arrive)
  follow(
    () => [app.get().section, get().libraryRecipient, app.get().selected, bots.get().list],
    chooseRecipient,
  )
  follow(() => [app.get().selected], leaveBot)
  follow(() => [app.get().messageTarget], reachMessage)
  follow(() => {
    const { section, selected, messageTarget } = app.get()
    return [section === 'bots' && selected, messageTarget]
  }, readConversation)
  follow(() => [bots.get().list], readNewMessages)
  follow(() => [hasUnread()], endMark)
  follow(() => [app.get().section, app.get().pane, isMobileComposerOpen()], endDictation)
  follow(() => [conversationOnView(app.get())], tellView)
  // The picker stands beside what it was opened from.
  follow(
    () => [app.get().section, app.get().modal, app.get().referenceGroup],
    () => set({ picker: null }),
  )
  addEventListener('focus', readNewMessages, { signal })
  // What lay over the conversation gives the focus back when it goes.
  addEventListener('focusin', readNewMessages, { signal })
  endWith(signal, subscribePhoneLayout(arrive), subscribePhoneLayout(makeRoom))
}
