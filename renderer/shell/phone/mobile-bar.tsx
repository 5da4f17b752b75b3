import { ChevronLeft, Monitor, Plus, Search, Settings, Sparkles } from 'lucide-react'
import { withMeetingReference } from '#common/message-text/meeting-links.ts'
import { composerView } from '#renderer/app/places.ts'
import { useApp } from '#renderer/app/use-app.ts'
import { composer } from '#renderer/conversations/composer-handle.ts'
import { t, useLocale } from '#renderer/data/texts.ts'
import { IconButton } from '#renderer/kit/icon-button.tsx'
import { MobileLibrarySearch } from '#renderer/kit/mobile-library-search.tsx'
import { app } from '#renderer/shell/app.ts'
import './phone.css'

/** The phone's top bar: where you are, and what you can do there. */
export function MobileBar() {
  useLocale()
  const { section, modal, pane, selected, librarySearchOpen, librarySearch } = useApp((state) => state)
  const inLibrary = section === 'meetings' || section === 'action-items'
  const isChat = section === 'bots' && modal !== 'new'

  return (
    <header className="mobile-bar" inert={isChat && pane && Boolean(selected)}>
      <MobileLibrarySearch
        enabled={inLibrary}
        active={librarySearchOpen}
        query={librarySearch}
        onQuery={(text) => app.set({ librarySearch: text })}
        onClose={app.navigation.closeLibrarySearch}
      >
        {isChat ? <ChatControls /> : <PlaceControls inLibrary={inLibrary} />}
      </MobileLibrarySearch>
    </header>
  )
}

function ChatControls() {
  const exchangePeer = useApp((state) => state.exchangePeer)
  return (
    <>
      <IconButton
        title={t('Back')}
        onClick={exchangePeer ? app.navigation.closeExchange : app.navigation.leaveMobileChat}
      >
        <ChevronLeft aria-hidden />
      </IconButton>
      <span className="bar-space" />
      {!exchangePeer && (
        <IconButton title={t('Open browser')} onClick={() => app.set({ mobileBrowser: true })}>
          <Monitor aria-hidden />
        </IconButton>
      )}
    </>
  )
}

function PlaceControls({ inLibrary }: { inLibrary: boolean }) {
  const section = useApp((state) => state.section)
  const hasContent = useApp(
    ({ libraryContent }) => libraryContent?.section === section && libraryContent.available,
  )
  return (
    <>
      {section === 'team' && (
        <IconButton title={t('New bot')} onClick={() => app.set({ modal: 'create-teammate' })}>
          <Plus aria-hidden />
        </IconButton>
      )}
      {section === 'action-items' && (
        <IconButton title={t('New action')} onClick={() => dispatchEvent(new Event('create-action'))}>
          <Plus aria-hidden />
        </IconButton>
      )}
      <span className="bar-space" />
      {inLibrary && hasContent && <ComposerToggle />}
      <IconButton
        title={t('Search')}
        onClick={() => app.set(inLibrary ? { librarySearchOpen: true } : { search: '', modal: 'search' })}
      >
        <Search aria-hidden />
      </IconButton>
      <IconButton title={t('Settings')} onClick={() => app.set({ modal: 'settings' })}>
        <Settings aria-hidden />
      </IconButton>
    </>
  )
}

function ComposerToggle() {
  const isOpen = useApp((state) => Boolean(state.mobileComposers[composerView(state)]))

  function toggle() {
    if (isOpen) {
      app.services.blur()
      return app.navigation.setMobileComposerOpen(false)
    }
    const { activeMeeting, drafts } = app.get()
    if (activeMeeting) {
      const library = withMeetingReference(drafts.library ?? '', activeMeeting).trimStart()
      app.set({ drafts: { ...drafts, library } })
    }
    app.navigation.setMobileComposerOpen(true)
    composer.current?.focus()
  }

  return (
    <IconButton
      className="mobile-chat-toggle"
      title={isOpen ? t('Hide composer') : t('Show composer')}
      aria-expanded={isOpen}
      onClick={toggle}
    >
      <Sparkles aria-hidden />
    </IconButton>
  )
}
