/*
 * Shows one button for each of three sections and marks the current one, as well as unread
 * messages on the bots' tab. Both marks come from store hooks and follow the stores; a tap goes
 * through `app().go`.
 */
import { app, useApp } from '#renderer/app/app.ts'
import { openedSection } from '#renderer/app/place.ts'
import { useBots } from '#renderer/data/bots.ts'
import { t, useLocale } from '#renderer/data/texts.ts'
import { UnreadDot } from '#renderer/kit/unread-dot.tsx'
import { MobileTabIcon } from './mobile-tab-icon.tsx'

/**
 * `as const` keeps the sections and icon names as literals, which `MobileTabIcon` needs for its
 * `name`. The labels are functions so that they follow the language.
 */
const tabs = [
  { section: 'meetings', icon: 'calendar', label: () => t('Meetings') },
  { section: 'action-items', icon: 'actions', label: () => t('Actions') },
  { section: 'team', icon: 'team', label: () => t('Bots') },
] as const

/** The phone's way between the user's places. */
export function MobileDock() {
  useLocale()
  const current = useApp(({ section }) => section)
  // One bot with an unread count above 0 is enough; the counts aren't added up.
  const hasUnread = useBots(({ list }) => list.some(({ unread }) => unread > 0))

  return (
    <nav className="mobile-dock" aria-label={t('Mobile views')}>
      {tabs.map(({ section, icon, label }) => {
        const isUnread = section === 'team' && hasUnread
        // The label names the button, so its visible text is hidden from screen readers and unread
        // messages are told as a description. In a section without a tab, such as `bots`, no
        // button is marked as current.
        return (
          <button
            key={section}
            type="button"
            aria-label={label()}
            aria-description={isUnread ? t('Unread messages') : undefined}
            aria-current={current === section ? 'page' : undefined}
            onClick={() => app().go(openedSection(section))}
          >
            <span className="tab-icon">
              <MobileTabIcon name={icon} selected={current === section} />
              {isUnread && <UnreadDot label={t('Unread messages')} />}
            </span>
            <span aria-hidden>{label()}</span>
          </button>
        )
      })}
    </nav>
  )
}
