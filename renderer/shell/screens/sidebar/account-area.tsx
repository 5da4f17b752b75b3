/*
 * Shows the signed-in user in a footer, with a menu that leads to settings and apps or signs out.
 * Whether the menu is open is kept in the app's shared state, not in the component, so code
 * elsewhere can close it. The entries for settings and apps only set modal; drawing the dialog is
 * left to what reads that state.
 */
import { LogOut, Plug, Settings } from 'lucide-react'
import type { MouseEvent } from 'react'
import { t, useLocale } from '#renderer/data/texts.ts'
import { AccountName, accountName } from '#renderer/settings/account-name.tsx'
import { app } from '#renderer/shell/app/app.ts'
import { useApp } from '#renderer/shell/app/use-app.ts'
import { IconButton } from '#renderer/shell/kit/icon-button.tsx'

/** The first whole character: a name may begin with an emoji. */
export function accountLetter(name: string) {
  // Spreading splits by code point: "😀 Ann" gives "😀", where name[0] would give half of a
  // surrogate pair. An empty name gives an empty string.
  return ([...name][0] ?? '').toUpperCase()
}

/** Who is signed in, and what they can do about it. */
export function AccountArea() {
  useLocale()
  const user = useApp(({ session }) => session?.user)
  const isOpen = useApp(({ accountMenu }) => accountMenu)
  // Stays below the hooks: React needs the same hooks in the same order on each render, signed in
  // or not.
  if (!user) return null

  function toggle(event: MouseEvent) {
    // Any other click in the shell closes the menu.
    event.stopPropagation()
    app.set({ accountMenu: !isOpen })
  }

  // The letter falls back to the email when accountName gives an empty text: an email that begins
  // with "k" shows "K". With neither, the button has no letter, but keeps its label.
  return (
    <footer className="account-area">
      {isOpen && (
        <div className="account-menu" role="menu" aria-label={t('Account menu')}>
          <button type="button" role="menuitem" onClick={() => app.set({ modal: 'settings' })}>
            <Settings aria-hidden />
            {t('Settings')}
          </button>
          <button type="button" role="menuitem" onClick={() => app.set({ modal: 'plugins' })}>
            <Plug aria-hidden />
            {t('Connect apps')}
          </button>
          <hr />
          <button type="button" role="menuitem" onClick={() => void app.session.signOut()}>
            <LogOut aria-hidden />
            {t('Sign out')}
          </button>
        </div>
      )}
      <button
        type="button"
        className="account-letter"
        title={t('Account menu')}
        aria-label={t('Account menu')}
        aria-haspopup="menu"
        aria-expanded={isOpen}
        onClick={toggle}
      >
        {accountLetter(accountName(user) || (user.email ?? ''))}
      </button>
      <AccountName user={user} />
      <IconButton title={t('Connect apps')} onClick={() => app.set({ modal: 'plugins' })}>
        <Plug aria-hidden />
      </IconButton>
    </footer>
  )
}
