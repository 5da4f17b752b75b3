import { type RefObject, useEffect, useEffectEvent, useLayoutEffect, useRef, useState } from 'react'
import { createPortal } from 'react-dom'
import { t } from '#renderer/data/texts.ts'
import {
  AllEmoji,
  focusFirstButton,
  MessageCommands,
  type MessageMenuProps,
  moveByArrows,
  ReactionRow,
} from './message-menu-parts.tsx'

type MessagePopupProps = MessageMenuProps & {
  /** The reactions alone, or the message's context menu. */
  kind: 'reactions' | 'context'
  x: number
  y: number
  toolbar: RefObject<HTMLElement | null>
}

const margin = 8

/** Reactions, and in the context menu commands, near the toolbar or the pointer. */
export function MessagePopup({ kind, x, y, toolbar, onClose, ...menu }: MessagePopupProps) {
  const popup = useRef<HTMLDivElement>(null)
  const [expanded, setExpanded] = useState(false)

  useLayoutEffect(() => {
    if (!popup.current) return
    const { offsetWidth, offsetHeight, style } = popup.current
    style.left = `${Math.max(margin, Math.min(x, innerWidth - offsetWidth - margin))}px`
    style.top = `${Math.max(margin, Math.min(y, innerHeight - offsetHeight - margin))}px`
    if (!expanded) focusFirstButton(popup.current)
  }, [x, y, expanded])

  const closeFromOutside = useEffectEvent(({ target }: Event) => {
    const isInside = (place: RefObject<HTMLElement | null>) =>
      target instanceof Node && place.current?.contains(target)
    if (!isInside(popup) && !isInside(toolbar)) onClose()
  })
  useEffect(() => {
    const listening = new AbortController()
    for (const type of ['pointerdown', 'scroll', 'resize']) {
      const options = { capture: true, signal: listening.signal }
      addEventListener(type, (event) => closeFromOutside(event), options)
    }
    return () => listening.abort()
  }, [])

  return createPortal(
    <div
      ref={popup}
      className={expanded ? 'message-popup expanded' : 'message-popup'}
      role="dialog"
      aria-label={kind === 'context' ? t('Message options') : t('Reactions')}
      data-dialog-popover
      onKeyDown={expanded ? undefined : moveByArrows}
    >
      {expanded ? (
        <AllEmoji selected={menu.reaction} saving={menu.saving} onSelect={menu.onReact} />
      ) : (
        <>
          <ReactionRow {...menu} onMore={() => setExpanded(true)} />
          {kind === 'context' && <MessageCommands {...menu} />}
        </>
      )}
    </div>,
    document.body,
  )
}
