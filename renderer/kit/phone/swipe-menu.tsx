import { Trash2 } from 'lucide-react'
import {
  type KeyboardEvent,
  type ReactNode,
  type SyntheticEvent,
  useEffect,
  useEffectEvent,
  useLayoutEffect,
  useRef,
} from 'react'
import { createPortal } from 'react-dom'
import { t } from '#renderer/data/texts.ts'
import { focusFirstItem, moveByKey } from '../menu-keys.ts'
import { placeBeside } from '../place-beside.ts'
import { PhoneBack } from './phone-back.tsx'
import './swipe-menu.css'

export type SwipeAction = {
  label: string
  /** Says also whom it concerns, where the button stands alone. */
  name?: string
  icon: ReactNode
  onSelect: () => void
  disabled?: boolean
}

type SwipeMenuProps = {
  label: string
  position: { x: number; y: number }
  /** Shown above the entries; the style then places the menu. */
  preview?: ReactNode
  actions: SwipeAction[]
  deleting: boolean
  onDelete: () => void
  onClose: () => void
}

/** What a long press or a right click on a row opens. */
export function SwipeMenu({
  label,
  position,
  preview,
  actions,
  deleting,
  onDelete,
  onClose,
}: SwipeMenuProps) {
  const panel = useRef<HTMLDivElement>(null)
  const menu = useRef<HTMLDivElement>(null)
  /** Nothing yet, while the finger that opened the menu is still down: its lift is no press. */
  const pressed = useRef<EventTarget>(undefined)
  const close = useEffectEvent(() => onClose())

  const { x, y } = position
  const hasPreview = preview !== undefined
  useLayoutEffect(() => {
    if (!hasPreview && panel.current)
      placeBeside(panel.current, new DOMRect(x, y), { distance: 0, margin: 12 })
  }, [x, y, hasPreview])

  useEffect(() => {
    const opener = document.activeElement
    focusFirstItem(menu.current)
    const onResize = () => close()
    window.addEventListener('resize', onResize)
    return () => {
      window.removeEventListener('resize', onResize)
      if (opener instanceof HTMLElement && opener.isConnected) opener.focus({ preventScroll: true })
    }
  }, [])

  function onKeyDown(event: KeyboardEvent) {
    event.stopPropagation()
    if (event.key === 'Escape' || event.key === 'Tab') onClose()
    else if (!menu.current || !moveByKey(menu.current, event.key)) return
    event.preventDefault()
  }

  const choose = (act: () => void) => () => {
    onClose()
    act()
  }
  // The row would take what happens here for its own: events follow the component tree.
  const keep = (event: SyntheticEvent) => event.stopPropagation()

  return createPortal(
    // biome-ignore lint/a11y/noStaticElementInteractions: the keyboard closes the menu with Escape.
    <div
      className="meeting-context-backdrop"
      data-dialog-popover
      onPointerDown={(event) => {
        event.stopPropagation()
        pressed.current = event.target
      }}
      // Not on the touch itself: what lies below would take the rest of the tap for its own.
      onMouseDown={(event) => {
        event.stopPropagation()
        if (pressed.current !== event.currentTarget) return
        // The row gets the focus back, and keeps it.
        event.preventDefault()
        onClose()
      }}
      onPointerMove={keep}
      onPointerUp={keep}
      onClickCapture={(event) => {
        const isByKeyboard = event.detail === 0
        if (!pressed.current && !isByKeyboard) event.stopPropagation()
      }}
      onClick={keep}
      onFocus={keep}
      onBlur={keep}
      onContextMenu={(event) => {
        event.stopPropagation()
        event.preventDefault()
      }}
      onKeyDown={onKeyDown}
    >
      <PhoneBack leave={onClose} />
      <div
        ref={panel}
        className={hasPreview ? 'meeting-context-menu bot-preview-menu' : 'meeting-context-menu'}
        role="dialog"
        aria-label={label}
      >
        {preview}
        <div ref={menu} role="menu" aria-label={label}>
          {actions.map((action) => (
            <button
              key={action.label}
              type="button"
              role="menuitem"
              tabIndex={-1}
              disabled={action.disabled}
              onClick={choose(action.onSelect)}
            >
              {action.label}
              {action.icon}
            </button>
          ))}
          <button
            type="button"
            role="menuitem"
            tabIndex={-1}
            className="delete"
            disabled={deleting}
            onClick={choose(onDelete)}
          >
            {t('Delete')}
            <Trash2 size={20} aria-hidden />
          </button>
        </div>
      </div>
    </div>,
    document.body,
  )
}
