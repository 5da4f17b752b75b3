import { memo, useEffect } from 'react'
import { composerView, conversationOnView } from '#renderer/app/places.ts'
import type { AppState } from '#renderer/app/state.ts'
import { useApp } from '#renderer/app/use-app.ts'
import { AppFileDrop } from '#renderer/conversations/attachments/app-file-drop.tsx'
import { ConversationProvider } from '#renderer/conversations/conversation/conversation-data.tsx'
import { DetailsPane } from '#renderer/conversations/details/details-pane.tsx'
import { useWebNotifications } from '#renderer/conversations/notifications/use-web-notifications.ts'
import { BotActivityObserver } from '#renderer/data/bot-activity.ts'
import { chatTransport } from '#renderer/data/client.ts'
import { watchEvents } from '#renderer/data/events.ts'
import { useLocale } from '#renderer/data/texts.ts'
import { useMobileNavigation } from '#renderer/kit/use-mobile-navigation.ts'
import { app } from '#renderer/shell/app.ts'
import { MainArea } from './main-area.tsx'
import { ModalHost } from './modal-host.tsx'
import { MobileBar } from './phone/mobile-bar.tsx'
import { MobileDock } from './phone/mobile-dock.tsx'
import { useComposerDismissal } from './phone/use-composer-dismissal.ts'
import { useKeyboardMark } from './phone/use-keyboard-mark.ts'
import { Sidebar } from './sidebar/sidebar.tsx'
import './shell.css'

/** The signed-in workspace. Mounted afresh for each user. */
export const Shell = memo(function Shell() {
  useLocale()
  // Only what is drawn here: whatever renders the shell renders all that is in it.
  const destination = useApp(({ section, selected, modal }) => [section, selected, modal].join(':'))
  const { mobile } = useMobileNavigation(destination)
  const classes = useApp((state) => shellClasses(state, mobile))
  const showsDock = useApp((state) => mobile && !isMobileChat(state, mobile))
  const selected = useApp((state) => state.selected)
  const owner = useApp(({ session }) => session?.user.id ?? '')
  const bots = useApp(({ storedBots }) => storedBots)
  const dismissal = useComposerDismissal()
  useKeyboardMark()
  useEffect(() => app.shortcuts.listen(), [])
  const hasUnread = bots.some(({ unread }) => unread > 0)
  useWebNotifications(owner, useApp(conversationOnView), hasUnread, bots)

  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: any click beside the account menu closes it.
    // biome-ignore lint/a11y/useKeyWithClickEvents: Escape does the same from the keyboard.
    <div
      className={classes}
      onClick={() => app.get().accountMenu && app.set({ accountMenu: false })}
      {...dismissal}
    >
      <BotActivityObserver owner={owner} transport={chatTransport} watch={watchEvents} />
      {mobile && <MobileBar />}
      {!mobile && <Sidebar />}
      <ConversationProvider>
        <AppFileDrop target={selected} onFiles={dropFiles} />
        <MainArea />
        <DetailsPane />
      </ConversationProvider>
      {showsDock && <MobileDock />}
      <ModalHost />
    </div>
  )
})

/** Dropped files go to the selected bot's own chat, also from the library. */
function dropFiles(files: File[]) {
  const { selected } = app.get()
  if (!selected) return
  app.attachments.add(selected, files)
  app.set({ section: 'bots', modal: null, searchFile: null, exchangePeer: null })
  app.services.focusComposer()
}

/** The phone shows a conversation, not a list. */
export function isMobileChat({ section, modal }: AppState, mobile: boolean) {
  return mobile && section === 'bots' && modal !== 'new'
}

export function showsDetails({ section, pane, selected, modal }: AppState) {
  return section === 'bots' && pane && Boolean(selected) && modal !== 'new'
}

function shellClasses(state: AppState, mobile: boolean) {
  const chat = isMobileChat(state, mobile)
  const showsComposer = chat || Boolean(state.mobileComposers[composerView(state)])
  return [
    'shell',
    showsComposer ? 'mobile-composer-open' : 'mobile-composer-hidden',
    ...(showsDetails(state) ? ['with-details'] : []),
    ...(chat ? ['mobile-chat-view'] : []),
  ].join(' ')
}
