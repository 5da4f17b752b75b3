/*
 * Fills the phone's top bar by the place in the app's state: a chat gets a way back and the
 * browser button, other places get a title and their own buttons. In the library these controls
 * stand inside the search field's wrapper, which can cover them. Each control reads the stores by
 * itself and acts through `app()`, `meetings()` or `conversations()`. The `PhoneBack` elements are
 * mounted only while their way back applies, so the conditions around them decide where Back
 * leads.
 */
import { ChevronLeft, Monitor, Plus, Search, Settings, Sparkles } from 'lucide-react'
import { flushSync } from 'react-dom'
import { app, useApp } from '#renderer/app/app.ts'
import { openedSection } from '#renderer/app/place.ts'
import { composer } from '#renderer/conversations/composer-handle.ts'
import { conversations, useConversations } from '#renderer/conversations/conversations.ts'
import { composerView } from '#renderer/conversations/state.ts'
import { t, useLocale } from '#renderer/data/texts.ts'
import { IconButton } from '#renderer/kit/icon-button.tsx'
import { PhoneBack } from '#renderer/kit/phone/phone-back.tsx'
import { meetings, useMeetings } from '#renderer/meetings/meetings.ts'
import { NewMeeting } from '#renderer/meetings/new-meeting/new-meeting-control.tsx'
import { MobileLibrarySearch } from './mobile-library-search.tsx'
import './phone.css'

/** The phone's top bar: where you are, and what you can do there. */
export function MobileBar() {
  useLocale()
  const { section, modal, pane, selected } = useApp((place) => place)
  const { isSearching, search } = useMeetings((state) => state)
  const inLibrary = section === 'meetings' || section === 'action-items'
  // A new chat is in the section `bots` too, but counts as a place and not as a chat, so it gets
  // `PlaceControls`.
  const isChat = section === 'bots' && modal !== 'new'

  // While a chat's pane is open with a bot selected, the bar is inert and takes neither taps nor
  // focus.
  return (
    <header className="mobile-bar" inert={isChat && pane && Boolean(selected)}>
      <MobileLibrarySearch
        enabled={inLibrary}
        active={isSearching}
        query={search}
        onQuery={(text) => meetings().set({ search: text })}
        onClose={meetings().closeSearch}
      >
        {isChat ? <ChatControls /> : <PlaceControls inLibrary={inLibrary} />}
      </MobileLibrarySearch>
    </header>
  )
}

/**
 * The target is worked out at the moment of leaving, not when the bar renders.
 */
const goToMeetings = () => app().go(openedSection('meetings'))

/**
 * The way back beyond the one that a screen has itself. Its entry of the browser's history is made on the way there:
 * Safari's Back passes over those that are made on the way back, and would leave the app.
 */
const BackToMeetings = () => <PhoneBack leave={goToMeetings} />

/**
 * An exchange changes two things here: the arrow closes the exchange instead of going back, and
 * the browser button is away.
 */
function ChatControls() {
  const exchangePeer = useApp((state) => state.exchangePeer)
  // A chat that was entered from the meetings needs no further step back to them, so it mounts one
  // way back instead of two.
  const isFromMeetings = useApp((state) => state.mobileChatReturn === 'meetings')
  return (
    <>
      {!isFromMeetings && <BackToMeetings />}
      <PhoneBack leave={app().back} />
      <IconButton title={t('Back')} onClick={exchangePeer ? conversations().closeExchange : app().back}>
        <ChevronLeft aria-hidden />
      </IconButton>
      <span className="bar-space" />
      {!exchangePeer && (
        <IconButton title={t('Open browser')} onClick={() => app().set({ mobileBrowser: true })}>
          <Monitor aria-hidden />
        </IconButton>
      )}
    </>
  )
}

/**
 * Functions, so that a title is looked up at each render in the current language. A section
 * without an entry, such as `bots` during a new chat, leaves the heading empty.
 */
const titles: Record<string, (() => string) | undefined> = {
  team: () => t('Bots'),
  meetings: () => t('Meetings'),
  'action-items': () => t('Actions'),
}

function PlaceControls({ inLibrary }: { inLibrary: boolean }) {
  const section = useApp((state) => state.section)
  // A target without an id still counts as the list. Besides the buttons for new items, this
  // chooses the kind of search: the field in the bar for a library list, the search dialog
  // everywhere else.
  const isList = useApp(({ meetingTarget, calendarEvent }) => !meetingTarget?.id && !calendarEvent)
  const isLinked = useApp(({ meetingTarget }) => Boolean(meetingTarget?.linkedFrom))
  const hasMeeting = useApp(({ activeMeeting }) => activeMeeting !== null)
  // Content of another section may still be in the store, so it counts only if its section is the
  // current one.
  const hasContent = useMeetings(({ content }) => content?.section === section && content.available)
  return (
    <>
      {isLinked && <BackToMeetings />}
      {section !== 'meetings' && <PhoneBack leave={() => app().leaveByBack(goToMeetings)} />}
      {section === 'team' && (
        <IconButton title={t('New bot')} onClick={() => app().set({ modal: 'create-teammate' })}>
          <Plus aria-hidden />
        </IconButton>
      )}
      {section === 'action-items' && isList && (
        <IconButton title={t('New action')} onClick={() => dispatchEvent(new Event('create-action'))}>
          <Plus aria-hidden />
        </IconButton>
      )}
      {section === 'meetings' && isList && <NewMeeting compact />}
      <h1 className="bar-space">{titles[section]?.()}</h1>
      {inLibrary && (hasContent || hasMeeting) && <ComposerToggle />}
      <IconButton
        title={t('Search')}
        onClick={() =>
          inLibrary && isList
            ? meetings().set({ isSearching: true })
            : app().set({ search: '', modal: 'search' })
        }
      >
        <Search aria-hidden />
      </IconButton>
      <IconButton title={t('Settings')} onClick={() => app().set({ modal: 'settings' })}>
        <Settings aria-hidden />
      </IconButton>
    </>
  )
}

function ComposerToggle() {
  const view = useApp(composerView)
  // Each view has its own open state, and a view that was never opened has no entry, which reads
  // as closed.
  const isOpen = useConversations(({ mobileComposers }) => Boolean(mobileComposers[view]))
  const { blur, linkOpenMeeting, openMobileComposer } = conversations()

  // The focus is given up before the composer is marked as closed.
  function close() {
    blur()
    openMobileComposer(false)
  }

  // The open meeting is linked first, so the draft is complete when the composer appears.
  function open() {
    linkOpenMeeting()
    // What isn't on the page yet can't take the focus, and a phone shows its keyboard only within the tap.
    flushSync(() => openMobileComposer(true))
    // The handle can be filled only once the composer has rendered, hence after the flush; without
    // a composer nothing happens.
    composer.current?.focus()
  }

  return (
    <>
      {isOpen && <PhoneBack leave={close} />}
      <IconButton
        className="mobile-chat-toggle"
        title={isOpen ? t('Hide composer') : t('Show composer')}
        aria-expanded={isOpen}
        onClick={isOpen ? close : open}
      >
        <Sparkles aria-hidden />
      </IconButton>
    </>
  )
}
