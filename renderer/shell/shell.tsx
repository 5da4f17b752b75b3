/*
 * Lays out the signed-in workspace: a sidebar, or the bars of the phone, around the main area, the
 * details pane and the modals. What is on view is derived from the app's state, so closing
 * something means writing that state, and the parts follow. The details pane and the modal host
 * are fetched on demand, and each goes through useStay, which decides whether it is on the page.
 */
import { memo, useEffect } from 'react'
import { app, useApp } from '#renderer/app/app.ts'
import { conversationOnView, type Place } from '#renderer/app/place.ts'
import { AppFileDrop } from '#renderer/conversations/attachments/app-file-drop.tsx'
import { ConversationProvider } from '#renderer/conversations/conversation/conversation-data.tsx'
import { conversations, useConversations } from '#renderer/conversations/conversations.ts'
import { MobileBrowserPlace } from '#renderer/conversations/details/mobile-browser-place.tsx'
import { useWebNotifications } from '#renderer/conversations/notifications/use-web-notifications.ts'
import { composerView } from '#renderer/conversations/state.ts'
import { BotActivityObserver } from '#renderer/data/bot-activity.ts'
import { selectBots, useBots } from '#renderer/data/bots.ts'
import { chatTransport } from '#renderer/data/client.ts'
import { watchEvents } from '#renderer/data/events.ts'
import { useLocale } from '#renderer/data/texts.ts'
import { codeOnDemand, OnDemand, useSoon } from '#renderer/kit/on-demand.tsx'
import { useEver } from '#renderer/kit/use-ever.ts'
import { WayOut } from '#renderer/kit/way-out.tsx'
import { MainArea } from './main-area.tsx'
import { MobileBar } from './phone/mobile-bar.tsx'
import { MobileDock } from './phone/mobile-dock.tsx'
import { useComposerDismissal } from './phone/use-composer-dismissal.ts'
import { useKeyboardMark } from './phone/use-keyboard-mark.ts'
import { useMobileNavigation } from './phone/use-mobile-navigation.ts'
import { listenToShortcuts } from './shortcuts.ts'
import { Sidebar } from './sidebar/sidebar.tsx'
import './shell.css'

export { readAhead } from '#renderer/conversations/message/message-markdown.tsx'

/**
 * Both handles are held outside the components, so code that was fetched outlives a shell that is
 * mounted anew for another user. One handle serves useStay, useSoon and OnDemand, which therefore
 * speak of the same fetch.
 */
const detailsPane = codeOnDemand(() => import('#renderer/conversations/details/details-pane.tsx'))
const modalHost = codeOnDemand(() => import('./modal-host.tsx'))

/** The signed-in workspace. Mounted afresh for each user. */
export const Shell = memo(function Shell() {
  useLocale()
  // Only what is drawn here: whatever renders the shell renders all that is in it.
  const destination = useApp(({ section, selected, modal }) => [section, selected, modal].join(':'))
  // The destination is a plain string such as 'bots:b1:', where a null modal joins as nothing.
  // Equal places thus compare as equal, which a new array on each call would not.
  const { mobile } = useMobileNavigation(destination)
  const showsDetails = useApp(hasDetails)
  const isChat = useApp((place) => isMobileChat(place, mobile))
  const view = useApp(composerView)
  // A conversation on the phone counts as having a composer even while mobileComposers has no
  // entry for its view; other views need that entry.
  const showsComposer = useConversations(({ mobileComposers }) => Boolean(mobileComposers[view])) || isChat
  const selected = useApp((state) => state.selected)
  // Read without subscribing: a change of user brings a new shell, not a new owner in this one.
  const owner = app().account.id ?? ''
  const bots = useBots(selectBots)
  const dismissal = useComposerDismissal()
  useKeyboardMark()
  // Handing back the function from listenToShortcuts ends the listener on unmount. With a second
  // one left behind, a single Escape would take back two things at once.
  useEffect(() => listenToShortcuts(), [])
  const hasUnread = bots.some(({ unread }) => unread > 0)
  useWebNotifications(owner, useApp(conversationOnView), hasUnread, bots)

  const classes = [
    'shell',
    showsComposer ? 'mobile-composer-open' : 'mobile-composer-hidden',
    showsDetails && 'with-details',
    isChat && 'mobile-chat-view',
  ]

  return (
    <div className={classes.filter(Boolean).join(' ')} {...dismissal}>
      <BotActivityObserver owner={owner} transport={chatTransport} watch={watchEvents} />
      {mobile && <MobileBar />}
      {!mobile && <Sidebar />}
      <ConversationProvider>
        <AppFileDrop target={selected} onFiles={dropFiles} />
        <MainArea />
        <Details />
        <MobileBrowserPlace />
      </ConversationProvider>
      {mobile && !isChat && <MobileDock />}
      <Modals />
    </div>
  )
})

/** The pane itself knows when to show and how to leave. */
function Details() {
  // Needed isn't the same as open: after closing, the pane can still be on the page while
  // hasDetails is already false.
  const isNeeded = useStay(useApp(hasDetails), detailsPane)
  useSoon(detailsPane)
  const close = () => app().set({ pane: false })
  return (
    isNeeded && (
      <OnDemand code={detailsPane} wayOut={<WayOut onClose={close} />}>
        {({ DetailsPane }) => <DetailsPane />}
      </OnDemand>
    )
  )
}

function Modals() {
  const isOpen = useApp(({ modal, referenceGroup, searchFile }) =>
    Boolean(modal || referenceGroup || searchFile),
  )
  const isNeeded = useStay(isOpen, modalHost)
  useSoon(modalHost)
  // Clears all three values that isOpen looks at. One left set would keep isOpen true, and the way
  // out would lead nowhere.
  const close = () => app().set({ modal: null, referenceGroup: null, searchFile: null })
  return (
    isNeeded && (
      <OnDemand code={modalHost} wayOut={<WayOut onClose={close} />}>
        {({ ModalHost }) => <ModalHost />}
      </OnDemand>
    )
  )
}

/** What was shown once stays on the page, to leave it in its own way; not so the notice that it couldn't be fetched. */
function useStay(isShown: boolean, code: { getFetched: () => unknown }) {
  // Open with nothing fetched yet gives true, so OnDemand has its place. Closed after a failed
  // fetch, wasShown is true but getFetched() is undefined, which gives false. Closed after a good
  // fetch gives true.
  const wasShown = useEver(isShown)
  return isShown || (wasShown && code.getFetched() !== undefined)
}

/** Dropped files go to the selected bot's own chat, also from the library. */
function dropFiles(files: File[]) {
  const { selected } = app().get()
  // Without a selected bot there is no chat to attach to, and the files are ignored.
  if (!selected) return
  // The files are filed under the bot's id, so its chat needn't be on view yet. Focus comes last,
  // after the move to the section where the composer is.
  conversations().attachments.add(selected, files)
  app().go({ section: 'bots' })
  conversations().focusComposer()
}

/** The phone shows a conversation, not a list. */
function isMobileChat({ section, modal }: Place, mobile: boolean) {
  // No bot has to be selected for this. While the new-chat modal is open the answer is false, so
  // the phone keeps its dock.
  return mobile && section === 'bots' && modal !== 'new'
}

/**
 * Another section or the new-chat modal hides the details without touching the pane flag, so they
 * come back by themselves: section 'bots', pane true and selected 'b1' give true again as soon as
 * modal is no longer 'new'.
 */
function hasDetails({ section, pane, selected, modal }: Place) {
  return section === 'bots' && pane && Boolean(selected) && modal !== 'new'
}
