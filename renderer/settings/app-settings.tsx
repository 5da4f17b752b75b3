/*
 * Shows the app's settings in one of two layouts and holds what both share: opening the settings
 * and the question before signing out. On a phone everything goes to `PhoneSettings`; otherwise
 * the sections stand beside a navigation, with the chosen tab kept by the caller. The settings
 * object is handed down to the sections, which work on it directly, and its last error is shown
 * above whichever section is open.
 */
import { CalendarDays, CloudDownload, type LucideIcon, Settings as SettingsIcon } from 'lucide-react'
import { type ReactNode, useEffect, useRef, useState } from 'react'
import { useStore } from 'zustand'
import { buildSettings } from '#common/build-settings.ts'
import type { TextKey } from '#common/texts.ts'
import type { SettingsTab } from '#renderer/app/place.ts'
import type { Session } from '#renderer/data/client.ts'
import { desktop } from '#renderer/data/desktop.ts'
import { t, useLocale } from '#renderer/data/texts.ts'
import { BrandLogo } from '#renderer/kit/brand-logo.tsx'
import { DesktopPermissions } from './desktop-permissions.tsx'
import { GeneralSection } from './general-section.tsx'
import { MeetingsSection } from './meetings-section.tsx'
import { PhoneSettings } from './phone-settings.tsx'
import type { Settings } from './settings.ts'
import { SettingsError } from './settings-error.tsx'
import { SignOutDialog } from './sign-out-dialog.tsx'
import { UpdatesSection } from './updates/updates-section.tsx'
import './app-settings.css'

export type SettingsScreenProps = {
  settings: Settings
  user: Session['user']
  /** Shows the question before the user is signed out. */
  onSignOut: () => void
  /** The control that deletes the account. */
  deletion: ReactNode
  /**
   * When left out, it follows from whether `desktop` is there.
   */
  isDesktop?: boolean
}

type AppSettingsProps = SettingsScreenProps & {
  mobile: boolean
  tab: SettingsTab
  setTab: (tab: SettingsTab) => void
  /** Leaves the phone's settings, whose header has the button for it. */
  onClose: () => void
  /**
   * Used by the phone layout alone.
   */
  connectApps?: () => void
}

/** The settings: sections beside each other, on a phone one page at a time. */
export function AppSettings({ mobile, tab, setTab, onClose, connectApps, ...given }: AppSettingsProps) {
  useLocale()
  const { settings, onSignOut } = given
  const [asksToSignOut, askToSignOut] = useState(false)
  // Whatever `open` returns becomes the effect's cleanup, so it runs when the screen goes or is
  // given other settings.
  useEffect(() => settings.open(), [settings])
  // The order matters. A given `isDesktop` replaces the detected one, while `onSignOut` comes last
  // so that a section's button only opens the question; the caller's own `onSignOut` goes to the
  // dialog.
  const screen = { isDesktop: Boolean(desktop), ...given, onSignOut: () => askToSignOut(true) }
  return (
    <>
      {mobile ? (
        <PhoneSettings {...screen} onClose={onClose} connectApps={connectApps} />
      ) : (
        <SettingsSections {...screen} tab={tab} setTab={setTab} />
      )}
      {asksToSignOut && <SignOutDialog onSignOut={onSignOut} onClose={() => askToSignOut(false)} />}
    </>
  )
}

/**
 * The order here is the order in the navigation, and the first entry is what is shown when the
 * wanted tab is not on offer.
 */
const baseSections: { key: SettingsTab; label: TextKey; Icon: LucideIcon }[] = [
  { key: 'general', label: 'General', Icon: SettingsIcon },
  { key: 'meetings', label: 'Meetings', Icon: CalendarDays },
  { key: 'updates', label: 'Updates', Icon: CloudDownload },
]

/**
 * `Required` because `AppSettings` has settled `isDesktop` by now.
 */
type SettingsSectionsProps = Required<SettingsScreenProps> & Pick<AppSettingsProps, 'tab' | 'setTab'>

function SettingsSections({ tab, setTab, ...screen }: SettingsSectionsProps) {
  const { settings, isDesktop } = screen
  const error = useStore(settings.operations, (state) => state.error)
  const title = useRef<HTMLHeadingElement>(null)
  const content = useRef<HTMLDivElement>(null)
  const [isTitleGone, setTitleGone] = useState(false)
  const sections = baseSections.filter(({ key }) => key !== 'updates' || isDesktop)
  // Navigation, title and content follow `shown`, not `tab`. In a browser the tab "updates" is
  // filtered out, so "general" is marked and shown instead of an empty page.
  const shown = sections.find(({ key }) => key === tab) ?? sections[0]
  const label = t(shown?.label ?? 'General')

  // Once the heading has scrolled out of the content, the sticky title takes over. Running once is
  // enough: the heading element stays when the section changes, and only its text is replaced.
  useEffect(() => {
    if (!title.current) return
    const observer = new IntersectionObserver(([entry]) => setTitleGone(!entry?.isIntersecting), {
      root: content.current,
    })
    observer.observe(title.current)
    return () => observer.disconnect()
  }, [])

  // All sections share one error line and one scrolling element. Without the last two steps a new
  // section would open with the previous one's error, and as far down as that one was scrolled.
  function open(key: SettingsTab) {
    setTab(key)
    settings.clearError()
    content.current?.scrollTo(0, 0)
  }

  return (
    <>
      <nav className="settings-sections navigation-list" aria-label={t('Settings sections')}>
        {sections.map(({ key, label, Icon }) => (
          <button
            key={key}
            type="button"
            aria-current={key === shown?.key ? 'page' : undefined}
            onClick={() => open(key)}
          >
            <Icon aria-hidden />
            {t(label)}
          </button>
        ))}
        <p className="app-version">
          <BrandLogo size={18} />
          <strong>Tandelo</strong> v{buildSettings.appVersion}
        </p>
      </nav>
      <div className="sticky-title soft-edge" data-shown={isTitleGone || undefined} aria-hidden>
        {label}
      </div>
      <div ref={content} className="settings-content">
        <h2 ref={title}>{label}</h2>
        {error && <SettingsError settings={settings} text={error} canRetry={shown?.key !== 'updates'} />}
        {shown?.key === 'general' && <GeneralSection {...screen} />}
        {shown?.key === 'meetings' && (
          <>
            <MeetingsSection settings={settings} />
            {isDesktop && <DesktopPermissions settings={settings} />}
          </>
        )}
        {shown?.key === 'updates' && <UpdatesSection settings={settings} />}
      </div>
    </>
  )
}
