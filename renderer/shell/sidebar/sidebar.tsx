/*
 * Draws the left column of the layouts that aren't the phone's: home and search, the places, the
 * bots and the account area. Section, selection and modal are read from the app's state, and a
 * click writes them back through go and set, so the marks for the current place follow by
 * themselves. BotList gets the bots with their activity, the drafts and the selected id, and
 * reports a choice to openBot. Only the width comes from elsewhere: usePaneWidth holds it and the
 * handle at the end changes it.
 */
import { CalendarDays, Search, SquareCheckBig } from 'lucide-react'
import { app, useApp } from '#renderer/app/app.ts'
import { usePaneWidth } from '#renderer/app/pane-width.ts'
import { openedSection } from '#renderer/app/place.ts'
import { BotList } from '#renderer/conversations/bots/bot-list.tsx'
import { conversations, useConversations } from '#renderer/conversations/conversations.ts'
import { useActivityBots } from '#renderer/data/bot-activity.ts'
import { useBots } from '#renderer/data/bots.ts'
import { desktop } from '#renderer/data/desktop.ts'
import { shortcutModifier } from '#renderer/data/platform.ts'
import { t, useLocale } from '#renderer/data/texts.ts'
import { Avatar } from '#renderer/kit/avatar.tsx'
import { BrandLogo } from '#renderer/kit/brand-logo.tsx'
import { IconButton } from '#renderer/kit/icon-button.tsx'
import { ResizeHandle } from '#renderer/kit/resize-handle.tsx'
import { NewMeeting } from '#renderer/meetings/new-meeting/new-meeting-control.tsx'
import { AccountArea } from './account-area.tsx'
import './sidebar.css'

/** The way to everything, at the window's left edge. */
export function Sidebar() {
  useLocale()
  const { section, modal, selected } = useApp((place) => place)
  // isLoaded tells an account without bots from a list that hasn't arrived: in both cases there
  // may be nothing to draw, but only the second is shown as loading.
  const { list, isLoaded } = useBots((state) => state)
  const bots = useActivityBots(list)
  const drafts = useConversations((state) => state.drafts)
  const [width, setWidth] = usePaneWidth('sidebar')
  // These are called without their object, so they must not rely on "this". The same holds for
  // bots.change, which is handed to the list as it is.
  const { fail, go, set } = app()

  function openBot(id: string | null) {
    // With no bot to open, the meetings take over. selected: null comes after the spread so that
    // it wins over a value that openedSection might bring along.
    if (!id) return go({ ...openedSection('meetings'), selected: null })
    go({ section: 'bots', selected: id })
    // goOnWriting is told no id, so the new place has to be set before it is called.
    conversations().goOnWriting()
  }

  // The list marks a bot only while its chat is the current place. With section 'bots', selected
  // 'b1' and modal 'new' it gets null, though the state still holds 'b1' and the mark returns when
  // the modal closes. On the desktop, an empty span stands where the browser has its home button.
  // The handle keeps the width between 240 and 400 pixels.
  return (
    <aside
      id="workspace-sidebar"
      className="sidebar"
      aria-label={t('Bots')}
      style={{ '--width': `${width}px` }}
    >
      <header className="sidebar-heading">
        {desktop ? (
          <span className="window-buttons" />
        ) : (
          <button
            type="button"
            className="brand"
            aria-label={t('Tandelo home')}
            onClick={() => go({ section: 'meetings' })}
          >
            <BrandLogo size={24} alt="Tandelo" />
          </button>
        )}
        <IconButton
          title={t('Search ({{v0}}K)', { v0: shortcutModifier })}
          onClick={() => set({ search: '', modal: 'search' })}
        >
          <Search aria-hidden />
        </IconButton>
      </header>

      <nav className="places navigation-list" aria-label={t('Workspace')}>
        <NewMeeting />
        <button
          type="button"
          aria-current={section === 'meetings' ? 'page' : undefined}
          onClick={() => go(openedSection('meetings'))}
        >
          <CalendarDays aria-hidden />
          {t('Meetings')}
        </button>
        <button
          type="button"
          aria-current={section === 'action-items' ? 'page' : undefined}
          onClick={() => go(openedSection('action-items'))}
        >
          <SquareCheckBig aria-hidden />
          {t('Actions')}
        </button>
      </nav>

      <BotList
        loading={!isLoaded}
        bots={bots}
        selected={section === 'bots' && modal !== 'new' ? selected : null}
        drafts={drafts}
        avatar={(bot) => <Avatar bot={bot} />}
        onNew={() => set({ search: '', modal: 'new' })}
        onSelect={openBot}
        onError={fail}
        onChange={app().bots.change}
        onMarkOpen={(staysUnread) => conversations().set({ staysUnread })}
      />

      <AccountArea />
      <ResizeHandle label={t('Resize sidebar')} width={width} min={240} max={400} onChange={setWidth} />
    </aside>
  )
}
