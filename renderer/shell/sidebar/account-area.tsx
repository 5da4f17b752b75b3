/*
 * Draws the foot of the sidebar: the account button with its menu, the name, and short ways to the
 * apps and to updates. Whether the menu is open is kept in the app's state as accountMenu, so the
 * Escape shortcut can close it from outside. The entries open dialogs by writing modal to the same
 * state, and the shell draws them from there.
 */
import { LogOut, Plug, Settings } from 'lucide-react'
import { useRef } from 'react'
import { app, useApp } from '#renderer/app/app.ts'
import { useUser } from '#renderer/data/account.ts'
import { t, useLocale } from '#renderer/data/texts.ts'
import { IconButton } from '#renderer/kit/icon-button.tsx'
import { Menu } from '#renderer/kit/menu.tsx'
import { useOutsidePress } from '#renderer/kit/use-outside-press.ts'
import { AccountLetter } from '#renderer/settings/account-letter.tsx'
import { AccountName } from '#renderer/settings/account-name.tsx'
import { DesktopUpdateButton } from '#renderer/settings/updates/desktop-updates.tsx'
import { signOut } from '../sign-out.ts'

/** Who is signed in, and what they can do about it. */
export function AccountArea() {
  useLocale()
  const user = useUser()
  const isOpen = useApp(({ accountMenu }) => accountMenu)
  const opener = useRef<HTMLButtonElement>(null)
  const menu = useRef<HTMLDivElement>(null)
  // Touches accountMenu alone, so a dialog that an entry has just opened stays when the menu
  // closes.
  const close = () => app().set({ accountMenu: false })
  // The opener counts as inside the menu. Otherwise a press on it could close the menu first, and
  // the click that follows would find it closed and open it again.
  useOutsidePress([opener, menu], close, isOpen)
  // Stands after the hooks, because React needs the same ones in the same order at each render.
  if (!user) return null

  // The update button writes settingsTab and modal together, so the dialog opens straight on the
  // updates. The Settings entry writes modal alone and so opens on the tab last used.
  return (
    <footer className="account-area">
      {isOpen && (
        <Menu
          ref={menu}
          opener={opener}
          className="menu-panel menu-entries account-menu"
          aria-label={t('Account menu')}
          onClose={close}
        >
          <button type="button" role="menuitem" onClick={() => app().set({ modal: 'settings' })}>
            <Settings aria-hidden />
            {t('Settings')}
          </button>
          <button type="button" role="menuitem" onClick={() => app().set({ modal: 'plugins' })}>
            <Plug aria-hidden />
            {t('Connect apps')}
          </button>
          <hr />
          <button type="button" role="menuitem" onClick={() => void signOut()}>
            <LogOut aria-hidden />
            {t('Sign out')}
          </button>
        </Menu>
      )}
      <button
        ref={opener}
        type="button"
        className="account-button"
        title={t('Account menu')}
        aria-label={t('Account menu')}
        aria-haspopup="menu"
        aria-expanded={isOpen}
        onClick={() => app().set({ accountMenu: !isOpen })}
      >
        <AccountLetter user={user} />
      </button>
      <AccountName user={user} />
      <IconButton title={t('Connect apps')} onClick={() => app().set({ modal: 'plugins' })}>
        <Plug aria-hidden />
      </IconButton>
      <DesktopUpdateButton onClick={() => app().set({ settingsTab: 'updates', modal: 'settings' })} />
    </footer>
  )
}
