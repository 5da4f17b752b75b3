/*
 * Shows a small popup at a given point, with the reactions and, for the context menu, the
 * commands. Asking for more emoji swaps this content for the full picker in the same element,
 * which is then placed again.
 */
import { type RefObject, useLayoutEffect, useRef, useState } from 'react'
import { createPortal } from 'react-dom'
import { t } from '#renderer/data/texts.ts'
import { keepTabInside } from '#renderer/kit/keep-tab-inside.ts'
import { placeBeside } from '#renderer/kit/place-beside.ts'
import { useOutsideChange } from '#renderer/kit/use-outside-press.ts'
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

/** Reactions, and in the context menu commands, near the toolbar or the pointer. */
export function MessagePopup({ kind, x, y, toolbar, onClose, ...menu }: MessagePopupProps) {
  const popup = useRef<HTMLDivElement>(null)
  const [expanded, setExpanded] = useState(false)

  // `expanded` is a dependency because the picker changes the popup's size. The rectangle has no
  // width or height, so it stands for a point.
  useLayoutEffect(() => {
    if (!popup.current) return
    placeBeside(popup.current, new DOMRect(x, y), { distance: 0, margin: 8 })
    if (!expanded) focusFirstButton(popup.current)
  }, [x, y, expanded])

  // The toolbar counts as inside: its reaction button toggles the menu itself, and closing first
  // would let that click open it again.
  useOutsideChange([popup, toolbar], onClose)

  return createPortal(
    <div
      ref={popup}
      className={expanded ? 'message-popup expanded' : 'message-popup'}
      role="dialog"
      aria-label={kind === 'context' ? t('Message options') : t('Reactions')}
      data-dialog-popover
      onKeyDown={(event) => {
        // Tab is handled in both states, the arrow keys only until the picker is there.
        keepTabInside(event, event.currentTarget)
        if (!expanded) moveByArrows(event)
      }}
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
