/*
 * Shows the settings on a phone as a stack one level deep: a home page, and the account and
 * meetings pages that it leads to. PhoneSettings holds the current page and draws the header, the
 * error and the loading spinner around it. The pages get its props along with go, through which
 * every change of page runs. The error comes from the settings' shared operations, so it appears
 * on whichever page is open.
 */
import { CalendarDays, ChevronLeft, ChevronRight, LogOut, Plug, Trash2, X } from 'lucide-react'
import { type ReactNode, useState } from 'react'
import { useStore } from 'zustand'
import { buildSettings } from '#common/build-settings.ts'
import { t } from '#renderer/data/texts.ts'
import { BrandLogo } from '#renderer/kit/brand-logo.tsx'
import { IconButton } from '#renderer/kit/icon-button.tsx'
import { LoadingSpinner } from '#renderer/kit/loading-spinner.tsx'
import { mobileScreenTransition } from '#renderer/kit/phone/mobile-screen-transition.ts'
import { PhoneBack } from '#renderer/kit/phone/phone-back.tsx'
import { ACCOUNT_DELETION_WARNING } from './account-deletion.ts'
import { AccountLetter } from './account-letter.tsx'
import { AccountName, accountName } from './account-name.tsx'
import type { SettingsScreenProps } from './app-settings.tsx'
import { LegalLinks } from './legal-links.tsx'
import { MeetingsSection } from './meetings-section.tsx'
import { PreferenceRows } from './preference-rows.tsx'
import { SettingsError } from './settings-error.tsx'
import { SettingsGroup } from './settings-group.tsx'
import '#renderer/kit/phone/mobile-sheet-header.css'
import './phone-settings.css'

type SettingsPage = 'home' | 'account' | 'meetings'

/**
 * Required makes the caller pass every prop of the settings screen. connectApps has to be given
 * too, if only as undefined, which leaves its link out.
 */
type PhoneSettingsProps = Required<SettingsScreenProps> & {
  onClose: () => void
  connectApps: (() => void) | undefined
  firstPage?: SettingsPage
}

/**
 * A page gets go in place of onClose: it can lead to another page, but closing the settings is
 * left to the header.
 */
type PageProps = Omit<PhoneSettingsProps, 'onClose' | 'firstPage'> & { go: (page: SettingsPage) => void }

/** One page at a time, each with a way back. */
export function PhoneSettings({ onClose, firstPage = 'home', ...screen }: PhoneSettingsProps) {
  const { settings } = screen
  // firstPage counts only when the settings open; a later change of the prop doesn't turn the
  // page.
  const [page, setPage] = useState(firstPage)
  const error = useStore(settings.operations, (state) => state.error)
  // null means that the preferences haven't been read yet. The selector gives a boolean, so a
  // changed preference alone doesn't render the whole screen again.
  const hasPreferences = useStore(settings.preferences.store, ({ preferences }) => preferences !== null)
  // Either one is enough to show the pages: with preferences at hand there is no spinner, even
  // while hasLoaded is still false. The first hook stands left of the ||, so both run on every
  // render, as React requires.
  const hasLoaded = useStore(settings.store, (state) => state.hasLoaded) || hasPreferences
  const titles = { home: t('Settings'), account: t('Account'), meetings: t('Meetings') }
  const isHome = page === 'home'
  // Capitalised because JSX takes a lower-case name for an HTML element.
  const Leave = isHome ? X : ChevronLeft

  // The header's arrow, PhoneBack and the links on the home page all come through here. Going to
  // 'home' is a 'pop', going to any other page a 'push'.
  function go(next: SettingsPage) {
    // Without this, a failure on one page would still stand on the next.
    settings.clearError()
    // The page is set within the callback, so that the transition decides when the content is
    // exchanged.
    mobileScreenTransition(next === 'home' ? 'pop' : 'push', () => setPage(next), 'settings')
  }

  // PhoneBack is there only off the home page, where going back means home and not out of the
  // settings. The content is keyed by the page, so React builds a new element for each and no
  // state carries over.
  return (
    <>
      {!isHome && <PhoneBack leave={() => go('home')} />}
      <div className="mobile-sheet-header settings-header soft-edge">
        <IconButton
          title={isHome ? t('Close settings') : t('Back to settings')}
          onClick={() => (isHome ? onClose() : go('home'))}
        >
          <Leave size={28} aria-hidden />
        </IconButton>
        <h2>{titles[page]}</h2>
      </div>
      <div key={page} className="settings-content" data-mobile-stack-scroll={page}>
        {error && <SettingsError settings={settings} text={error} />}
        {!hasLoaded && <LoadingSpinner label={t('Loading settings')} size={24} />}
        {hasLoaded && page === 'home' && <HomePage {...screen} go={go} />}
        {hasLoaded && page === 'account' && <AccountPage {...screen} go={go} />}
        {hasLoaded && page === 'meetings' && <MeetingsSection settings={settings} mobile />}
      </div>
    </>
  )
}

/**
 * An empty detail counts as none: the second line is left out.
 */
type SettingsLinkProps = { title: string; detail?: string; icon?: ReactNode; onClick: () => void }

/** Leads to another page. */
function SettingsLink({ title, detail, icon, onClick }: SettingsLinkProps) {
  return (
    <button type="button" className="settings-link" onClick={onClick}>
      {icon}
      <span>
        <strong>{title}</strong>
        {detail && <small>{detail}</small>}
      </span>
      <ChevronRight className="forward" aria-hidden />
    </button>
  )
}

/**
 * Stands on both the home page and the account page.
 */
function SignOutLink({ onSignOut }: Pick<PageProps, 'onSignOut'>) {
  return (
    <SettingsGroup>
      <button type="button" className="settings-link danger" onClick={onSignOut}>
        <LogOut aria-hidden />
        <span>{t('Sign out')}</span>
      </button>
    </SettingsGroup>
  )
}

function HomePage({ settings, user, isDesktop, connectApps, onSignOut, go }: PageProps) {
  // An account without an email gets an empty text, which leaves out the detail of its link. An
  // account without a name shows its email as the title, and then again as the detail.
  const email = user.email ?? ''
  return (
    <>
      <SettingsGroup>
        <SettingsLink
          title={accountName(user) || email}
          detail={email}
          icon={<AccountLetter user={user} />}
          onClick={() => go('account')}
        />
      </SettingsGroup>
      <SettingsGroup>
        {connectApps && (
          <SettingsLink
            title={t('Connect apps')}
            detail={t('Tools and skills for your AI team')}
            icon={<Plug aria-hidden />}
            onClick={connectApps}
          />
        )}
        <SettingsLink
          title={t('Meetings')}
          detail={t('Recording and connected calendars')}
          icon={<CalendarDays aria-hidden />}
          onClick={() => go('meetings')}
        />
      </SettingsGroup>
      <SettingsGroup title={t('Preferences')}>
        <PreferenceRows settings={settings} isDesktop={isDesktop} mobile />
      </SettingsGroup>
      <SettingsGroup title={t('Legal')}>
        <LegalLinks isDesktop={isDesktop} onError={settings.tell} />
      </SettingsGroup>
      <SignOutLink onSignOut={onSignOut} />
      <p className="app-version">
        <BrandLogo size={18} />
        <strong>Tandelo</strong> {buildSettings.appVersion}
      </p>
    </>
  )
}

/**
 * The control for the deletion comes ready-made from the caller and is only placed in a row here.
 * This page leads nowhere further, so it takes no go.
 */
function AccountPage({ user, onSignOut, deletion }: PageProps) {
  return (
    <>
      <section className="settings-profile">
        <h3 className="visually-hidden">{t('Account')}</h3>
        <AccountLetter user={user} />
        <AccountName user={user} email={user.email} />
      </section>
      <SignOutLink onSignOut={onSignOut} />
      <div>
        <SettingsGroup>
          <div className="settings-link danger">
            <Trash2 aria-hidden />
            {deletion}
          </div>
        </SettingsGroup>
        <p className="settings-note">{t(ACCOUNT_DELETION_WARNING)}</p>
      </div>
    </>
  )
}
