/*
 * Draws the settings window for the signed-in user and hands AppSettings what it needs: the data,
 * the way to sign out and the account deletion. The tab on view is kept in the app's state as
 * settingsTab, so other parts can open the dialog on a tab of their choice.
 */
import { app, useApp } from '#renderer/app/app.ts'
import { useUser } from '#renderer/data/account.ts'
import { usePhoneLayout } from '#renderer/data/platform.ts'
import { t, useLocale } from '#renderer/data/texts.ts'
import { Dialog } from '#renderer/kit/dialog.tsx'
import { useRoomAboveToasts } from '#renderer/kit/toaster.tsx'
import { AppSettings } from '#renderer/settings/app-settings.tsx'
import { DeleteAccount } from '#renderer/settings/delete-account.tsx'
import { settings } from '#renderer/settings/settings.ts'
import { accountDeletion } from './account-deletion.ts'
import { signOut } from './sign-out.ts'

export function SettingsDialog() {
  useLocale()
  useRoomAboveToasts(84)
  const user = useUser()
  const mobile = usePhoneLayout()
  const tab = useApp(({ settingsTab }) => settingsTab)
  const { set, open } = app()
  // Also clears appsFromSettings, which the phone's way to the plugins sets, so that the mark
  // doesn't outlive the dialog. settingsTab stays as it is, and the next opening starts there.
  const close = () => set({ modal: null, appsFromSettings: false })
  if (!user) return null
  return (
    <Dialog
      title={t('Settings')}
      className="settings-modal"
      focusInput={false}
      showClose={!mobile}
      onClose={close}
    >
      <AppSettings
        settings={settings()}
        user={user}
        mobile={mobile}
        tab={tab}
        setTab={(settingsTab) => set({ settingsTab })}
        onClose={close}
        onSignOut={() => void signOut()}
        connectApps={mobile ? () => open({ modal: 'plugins', appsFromSettings: true }) : undefined}
        deletion={<DeleteAccount deletion={accountDeletion()} />}
      />
    </Dialog>
  )
}
