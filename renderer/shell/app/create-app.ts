import { chatErrorMessage } from '#renderer/conversations/chat-errors.ts'
import { t } from '#renderer/data/texts.ts'
import { createBotList } from './bot-list.ts'
import type { AppContext, AppServices } from './context.ts'
import { createConversationRefresh } from './conversation-refresh.ts'
import { createDesktopEvents } from './desktop-events.ts'
import { createFirstRunChecks } from './first-run-checks.ts'
import { createNavigation } from './navigation.ts'
import { createSessionGates } from './session.ts'
import { createSettingsSync } from './settings-sync.ts'
import { createShortcuts } from './shortcuts.ts'
import { createAppStore } from './state.ts'

/** The application without its screens: one state and the operations that change it. */
export function createApp(services: AppServices) {
  const store = createAppStore(services.isPhone())
  const context: AppContext = {
    store,
    services,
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
    onOwnerChange() {
      for (const part of [firstRunChecks, botList, conversation, settings]) part.reset()
    },
  })

  const navigation = createNavigation(context)
  const desktopEvents = createDesktopEvents(context, navigation)
  const shortcuts = createShortcuts(context)

  return {
    ...context,
    firstRunChecks,
    botList,
    conversation,
    settings,
    session,
    navigation,
    desktopEvents,
    shortcuts,
  }
}

export type App = ReturnType<typeof createApp>
