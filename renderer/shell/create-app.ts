/*
 * Wires one store, the outside services and the feature parts into a single object. Each part is
 * built from the shared context and reads or changes the same store through it. Parts that need
 * another get it as an argument, so the order of construction matters: the bot list takes the
 * first-run checks, and sending takes the conversation refresh and navigation. Two callbacks refer
 * to sending before it exists, which works only because they run later.
 */
import type { AppContext, AppServices } from '#renderer/app/context.ts'
import { createNavigation } from '#renderer/app/navigation.ts'
import { createSessionGates } from '#renderer/app/session.ts'
import { createAppStore } from '#renderer/app/state.ts'
import { createAttachmentDrafts } from '#renderer/conversations/attachments/attachment-drafts.ts'
import { createBotList } from '#renderer/conversations/bot-list.ts'
import { chatErrorMessage } from '#renderer/conversations/chat-errors.ts'
import { createConversationRefresh } from '#renderer/conversations/conversation-refresh.ts'
import { liveMeeting } from '#renderer/conversations/live-meeting.ts'
import { createRoster } from '#renderer/conversations/roster.ts'
import { createSending } from '#renderer/conversations/send.ts'
import { t } from '#renderer/data/texts.ts'
import { createDesktopEvents } from './desktop-events.ts'
import { createFirstRunChecks } from './first-run-checks.ts'
import { createSearch } from './search.ts'
import { createSettingsSync } from './settings-sync.ts'
import { createShortcuts } from './shortcuts.ts'

/** The application without its screens: one state and the operations that change it. */
export function createApp(services: AppServices) {
  const store = createAppStore(services.isPhone())
  const context: AppContext = {
    store,
    services,
    attachments: createAttachmentDrafts({
      upload: services.uploadChatAttachment,
      enqueue: services.enqueueMessage,
      // Wrapped in a function so that `sending`, a const declared further down, is looked up when
      // an upload has been sent. Passing `sending.confirmSent` directly would throw here.
      onSent: (bot, id) => sending.confirmSent(bot, id),
      showError: services.showError,
    }),
    get: store.getState,
    set: store.setState,
    owner: () => store.getState().session?.user.id ?? null,
    fail(error) {
      console.warn('App operation failed', error)
      services.showError(t(chatErrorMessage(error)))
    },
  }

  const firstRunChecks = createFirstRunChecks(context)
  const botList = createBotList(context, { firstRunChecks: firstRunChecks.run })
  const conversation = createConversationRefresh(context)
  const settings = createSettingsSync(context)
  const session = createSessionGates(context, {
    refreshBots: botList.refresh,
    // Drafts move to the new owner first, then the parts drop what they hold for the previous one.
    // This must not fire while createApp is still running, because `sending` would not be
    // initialised yet.
    onOwnerChange() {
      context.attachments.setOwner(context.owner())
      for (const part of [firstRunChecks, botList, conversation, settings, sending]) part.reset()
    },
  })

  const navigation = createNavigation(context)
  const sending = createSending(context, {
    refreshBot: conversation.refreshBot,
    openMobileSentChat: navigation.openMobileSentChat,
  })
  const roster = createRoster(context, botList)
  const search = createSearch(context, navigation)
  const desktopEvents = createDesktopEvents(context, navigation)
  const shortcuts = createShortcuts(context)

  /** The service has set up the workspace; it may name the bot that it made. */
  function finishSetup(bot?: string) {
    // Without a bot name the current selection stays, read from the state at the moment of the
    // update.
    context.set((state) => ({ setupReady: true, selected: bot ?? state.selected }))
    botList.refresh().catch(context.fail)
  }

  return {
    ...context,
    finishSetup,
    liveMeeting,
    firstRunChecks,
    botList,
    conversation,
    settings,
    session,
    navigation,
    roster,
    search,
    sending,
    desktopEvents,
    shortcuts,
  }
}

export type App = ReturnType<typeof createApp>
