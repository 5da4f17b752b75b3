import { CalendarDays, Search, SquareCheckBig } from 'lucide-react'
import { useApp } from '#renderer/app/use-app.ts'
import { BotList } from '#renderer/conversations/roster/bot-list.tsx'
import { useActivityBots } from '#renderer/data/bot-activity.ts'
import { desktop } from '#renderer/data/desktop.ts'
import { shortcutModifier } from '#renderer/data/platform.ts'
import { t, useLocale } from '#renderer/data/texts.ts'
import { Avatar } from '#renderer/kit/avatar.tsx'
import { BrandLogo } from '#renderer/kit/brand-logo.tsx'
import { IconButton } from '#renderer/kit/icon-button.tsx'
import { ResizeHandle } from '#renderer/kit/resize-handle.tsx'
import { app } from '#renderer/shell/app.ts'
import { AccountArea } from './account-area.tsx'
import './sidebar.css'

/** The way to everything, at the window's left edge. */
export function Sidebar() {
  useLocale()
  const { section, modal, selected, storedBots, botsLoaded, drafts, sidebarWidth } = useApp((state) => state)
  const bots = useActivityBots(storedBots)

  function openBot(id: string | null) {
    if (!id) {
      app.navigation.openSection('meetings')
      return app.set({ selected: null })
    }
    app.navigation.openBot(id)
    app.services.focusComposer()
  }

  return (
    <aside
      id="workspace-sidebar"
      className="sidebar"
      aria-label={t('Bots')}
      style={{ '--width': `${sidebarWidth}px` }}
    >
      <header className="sidebar-heading">
        {desktop ? (
          <span className="window-buttons" />
        ) : (
          <button
            type="button"
            className="brand"
            aria-label={t('Tandelo home')}
            onClick={() => app.set({ section: 'meetings', meetingTarget: null, modal: null })}
          >
            <BrandLogo size={24} alt="Tandelo" />
          </button>
        )}
        <IconButton
          title={t('Search ({{v0}}K)', { v0: shortcutModifier })}
          onClick={() => app.set({ search: '', modal: 'search' })}
        >
          <Search aria-hidden />
        </IconButton>
      </header>

      <nav className="places" aria-label={t('Workspace')}>
        <button
          type="button"
          aria-current={section === 'meetings' ? 'page' : undefined}
          onClick={() => app.navigation.openSection('meetings')}
        >
          <CalendarDays aria-hidden />
          {t('Meetings')}
        </button>
        <button
          type="button"
          aria-current={section === 'action-items' ? 'page' : undefined}
          onClick={() => app.navigation.openSection('action-items')}
        >
          <SquareCheckBig aria-hidden />
          {t('Actions')}
        </button>
      </nav>

      <BotList
        loading={!botsLoaded}
        bots={bots}
        selected={section === 'bots' && modal !== 'new' ? selected : null}
        drafts={drafts}
        avatar={(bot) => <Avatar bot={bot} />}
        onNew={() => app.set({ search: '', modal: 'new' })}
        onSelect={openBot}
        onError={app.fail}
        onChange={app.botList.changeBot}
      />

      <AccountArea />
      <ResizeHandle
        label={t('Resize sidebar')}
        width={sidebarWidth}
        min={240}
        max={400}
        onChange={(width) => app.set({ sidebarWidth: width })}
      />
    </aside>
  )
}
