import { type KeyboardEvent, type MouseEvent, type ReactNode, useLayoutEffect, useRef } from 'react'
import { createPortal } from 'react-dom'
import { focusFirstItem, moveByKey } from './menu-keys.ts'
import { PhoneBack } from './phone/phone-back.tsx'
import { placeBeside } from './place-beside.ts'
import { useOutsideChange } from './use-outside-press.ts'
import './context-menu.css'
import './menu-entries.css'

/** Where a menu opens, and the control that gets the focus back. */
export type MenuAnchor = { x: number; y: number; opener: HTMLElement }

/** The anchor of a right click, of the context menu key or of Shift+F10; of any other event none. */
export function menuAnchor(event: MouseEvent<HTMLElement> | KeyboardEvent<HTMLElement>): MenuAnchor | null {
  const opener = event.currentTarget
  if (event.type === 'contextmenu' && 'clientX' in event)
    return { x: event.clientX, y: event.clientY, opener }
  if (!('key' in event) || !(event.key === 'ContextMenu' || (event.shiftKey && event.key === 'F10')))
    return null
  const { left, bottom } = opener.getBoundingClientRect()
  return { x: left + 20, y: bottom, opener }
}

type ContextMenuProps = { label: string; anchor: MenuAnchor; onClose: () => void; children: ReactNode }

/** The menu of a thing in a list. Its entries are buttons with the role "menuitem"; choosing one closes it. */
export function ContextMenu({ label, anchor, onClose, children }: ContextMenuProps) {
  const menu = useRef<HTMLDivElement>(null)
  const { x, y, opener } = anchor

  useLayoutEffect(() => {
    if (!menu.current) return
    placeBeside(menu.current, new DOMRect(x, y), { distance: 0, margin: 8 })
    focusFirstItem(menu.current)
  }, [x, y])

  useOutsideChange([menu], onClose)

  function leave() {
    opener.focus({ preventScroll: true })
    onClose()
  }

  function onKeyDown(event: KeyboardEvent<HTMLElement>) {
    event.stopPropagation()
    if (event.key === 'Escape' || event.key === 'Tab') leave()
    else if (!moveByKey(event.currentTarget, event.key)) return
    event.preventDefault()
  }

  return createPortal(
    <div
      ref={menu}
      className="context-menu menu-entries"
      role="menu"
      tabIndex={-1}
      aria-label={label}
      data-dialog-popover
      onKeyDown={onKeyDown}
      // The focus is back before a dialog that the entry opened remembers where it was.
      onClick={({ target }) => target instanceof Element && target.closest('button') && leave()}
      onContextMenu={(event) => event.preventDefault()}
    >
      <PhoneBack leave={leave} />
      {children}
    </div>,
    document.body,
  )
}
