import { LogOut, Plug, Settings } from 'lucide-react'
import { type KeyboardEvent, type MouseEvent, type RefObject, useEffect, useRef } from 'react'
import { app, useApp } from '#renderer/app/app.ts'
import { useUser } from '#renderer/data/account.ts'
import { t, useLocale } from '#renderer/data/texts.ts'
import { IconButton } from '#renderer/kit/icon-button.tsx'
import { focusFirstItem, moveByKey } from '#renderer/kit/menu-keys.ts'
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
  if (!user) return null

  function toggle(event: MouseEvent) {
    // Any other click in the shell closes the menu.
    event.stopPropagation()
    app().set({ accountMenu: !isOpen })
  }

  return (
    <footer className="account-area">
      {isOpen && <AccountMenu opener={opener} />}
      <button
        ref={opener}
        type="button"
        className="account-button"
        title={t('Account menu')}
        aria-label={t('Account menu')}
        aria-haspopup="menu"
        aria-expanded={isOpen}
        onClick={toggle}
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

function AccountMenu({ opener }: { opener: RefObject<HTMLButtonElement | null> }) {
  const menu = useRef<HTMLDivElement>(null)
  useEffect(() => {
    const button = opener.current
    focusFirstItem(menu.current)
    return () => {
      // The focused entry went with the menu.
      if (document.activeElement === document.body) button?.focus()
    }
  }, [opener])

  function onKeyDown(event: KeyboardEvent<HTMLElement>) {
    if (event.key === 'Tab') app().set({ accountMenu: false })
    else if (!moveByKey(event.currentTarget, event.key)) return
    event.preventDefault()
  }

  return (
    <div
      ref={menu}
      className="context-menu menu-entries account-menu"
      role="menu"
      tabIndex={-1}
      aria-label={t('Account menu')}
      onKeyDown={onKeyDown}
      // A dialog that an entry opens gives the focus back to what has it now.
      onClick={() => opener.current?.focus()}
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
    </div>
  )
}
