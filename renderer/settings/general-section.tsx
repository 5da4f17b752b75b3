/*
 * Lays out the general page of the settings, from the account down to the legal links. It keeps no
 * state of its own: the groups get `settings` and read what they need, signing out is a callback,
 * and `deletion` arrives ready to be rendered in its row.
 */
import { t } from '#renderer/data/texts.ts'
import { AccountLetter } from './account-letter.tsx'
import { AccountName } from './account-name.tsx'
import type { SettingsScreenProps } from './app-settings.tsx'
import { DesktopPermissions } from './desktop-permissions.tsx'
import { LegalLinks } from './legal-links.tsx'
import { PreferenceRows } from './preference-rows.tsx'
import { SettingsGroup } from './settings-group.tsx'
import { SettingsRow } from './settings-row.tsx'

/** The account, how the app looks and speaks, and the way out. */
export function GeneralSection({
  settings,
  user,
  onSignOut,
  deletion,
  isDesktop,
}: Required<SettingsScreenProps>) {
  // Leaving DesktopPermissions out in the browser also keeps its effect from running, so nothing
  // there listens for focus or devices. Failures to open a legal page go to `settings.tell`, since
  // the links have no place to show an error.
  return (
    <>
      <SettingsGroup title={t('Account')}>
        <div className="settings-account">
          <AccountLetter user={user} />
          <AccountName user={user} email={user.email} />
          <button type="button" className="button" onClick={onSignOut}>
            {t('Sign out')}
          </button>
        </div>
      </SettingsGroup>
      <SettingsGroup title={t('Preferences')}>
        <PreferenceRows settings={settings} isDesktop={isDesktop} mobile={false} />
      </SettingsGroup>
      {isDesktop && <DesktopPermissions settings={settings} />}
      <SettingsGroup title={t('Delete account')}>
        <SettingsRow
          title={t('Permanently delete account')}
          description={t('Remove your account and all your Tandelo data.')}
        >
          {deletion}
        </SettingsRow>
      </SettingsGroup>
      <SettingsGroup title={t('Legal')}>
        <LegalLinks isDesktop={isDesktop} onError={settings.tell} />
      </SettingsGroup>
    </>
  )
}
