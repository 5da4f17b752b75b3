import { type KeyboardEvent, type MouseEvent, type ReactNode, useLayoutEffect, useRef } from 'react'
import { createPortal } from 'react-dom'
import { Menu } from './menu.tsx'
import { placeBeside } from './place-beside.ts'
import { useOutsideChange } from './use-outside-press.ts'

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

/** The menu of a thing in a list, beside the pointer. */
export function ContextMenu({ label, anchor, onClose, children }: ContextMenuProps) {
  const menu = useRef<HTMLDivElement>(null)
  const { x, y, opener } = anchor

  useLayoutEffect(() => {
    if (menu.current) placeBeside(menu.current, new DOMRect(x, y), { distance: 0, margin: 8 })
  }, [x, y])

  useOutsideChange([menu], onClose, { current: opener })

  return createPortal(
    <Menu
      ref={menu}
      opener={{ current: opener }}
      aria-label={label}
      onClose={onClose}
      onContextMenu={(event) => event.preventDefault()}
    >
      {children}
    </Menu>,
    document.body,
  )
}
