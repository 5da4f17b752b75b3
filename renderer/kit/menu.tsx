import { type ComponentProps, type KeyboardEvent, type RefObject, useLayoutEffect, useRef } from 'react'
import { focusFirstItem, moveByKey } from './menu-keys.ts'
import { PhoneBack } from './phone/phone-back.tsx'
import './menu.css'
import './menu-entries.css'

type MenuProps = Omit<ComponentProps<'div'>, 'ref'> & {
  ref?: RefObject<HTMLDivElement | null>
  /** Gets the focus back. */
  opener: RefObject<HTMLElement | null>
  onClose: () => void
}

/**
 * Buttons with the role "menuitem", of which the user chooses one or leaves by the keyboard. Its own style says where it
 * stands, and whoever opens it hears of presses beside it.
 */
export function Menu({ ref, opener, onClose, children, ...rest }: MenuProps) {
  const own = useRef<HTMLDivElement>(null)
  const menu = ref ?? own
  useLayoutEffect(() => focusFirstItem(menu.current), [menu])

  function leave() {
    opener.current?.focus({ preventScroll: true })
    onClose()
  }

  function onKeyDown(event: KeyboardEvent<HTMLElement>) {
    if (event.key === 'Escape' || event.key === 'Tab') leave()
    else if (!moveByKey(event.currentTarget, event.key)) return
    event.preventDefault()
    event.stopPropagation()
  }

  return (
    <div
      ref={menu}
      className="menu-panel menu-entries"
      role="menu"
      tabIndex={-1}
      data-dialog-popover
      onKeyDown={onKeyDown}
      // The focus is back before a dialog that the entry opened remembers where it was.
      onClick={({ target }) => target instanceof Element && target.closest('button') && leave()}
      {...rest}
    >
      <PhoneBack leave={leave} />
      {children}
    </div>
  )
}
