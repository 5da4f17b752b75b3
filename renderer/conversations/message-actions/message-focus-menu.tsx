/*
 * Shows the phone's menu for one pressed message, placing it once, on the first render. The
 * bubble's resting bounds go through `messageMenuLayout`, and the result positions the reactions,
 * a copy of the bubble and the commands, while the original is marked as lifted. Asking for more
 * emoji makes these pieces inert and opens a sheet. Everything is drawn into the document body,
 * yet React's key events still bubble to the component that rendered the menu, which handles
 * Escape.
 */
import { useEffect, useEffectEvent, useLayoutEffect, useRef, useState } from 'react'
import { createPortal } from 'react-dom'
import { t } from '#renderer/data/texts.ts'
import { Dialog } from '#renderer/kit/dialog.tsx'
import { PhoneBack } from '#renderer/kit/phone/phone-back.tsx'
import { copyBubble, restingBounds } from './bubble-copy.ts'
import { messageMenuLayout } from './message-menu-layout.ts'
import {
  AllEmoji,
  focusFirstButton,
  MessageCommands,
  type MessageMenuProps,
  moveByArrows,
  ReactionRow,
} from './message-menu-parts.tsx'
import './message-focus-menu.css'

type MessageFocusMenuProps = MessageMenuProps & {
  /** The one that was pressed. Its place stays empty while a copy stands in the menu. */
  bubble: HTMLElement
  isUser: boolean
}

const inset = 12
/**
 * Goes into the layout and into the height of the pieces, so both reserve the same room.
 */
const commandsHeight = 112

/** The phone's menu: the pressed message stands out from the dimmed page, between reactions and commands. */
export function MessageFocusMenu({ bubble, isUser, onClose, ...menu }: MessageFocusMenuProps) {
  const pieces = useRef<HTMLDivElement>(null)
  const preview = useRef<HTMLDivElement>(null)
  const [expanded, setExpanded] = useState(false)
  // The initializer runs once, so a render caused by `saving` or `expanded` neither measures again
  // nor moves the menu.
  const [{ bounds, layout }] = useState(() => {
    const viewport = { width: innerWidth, height: innerHeight, topInset: inset, bottomInset: inset }
    const found = restingBounds(bubble)
    return { bounds: found, layout: messageMenuLayout(found, viewport, commandsHeight, isUser) }
  })

  // Runs before the browser paints, so the copy appears in the same frame in which the original is
  // marked. The copy is taken before the mark is set, and the cleanup removes the mark when the
  // menu goes.
  useLayoutEffect(() => {
    preview.current?.replaceChildren(copyBubble(bubble))
    bubble.dataset.lifted = ''
    focusFirstButton(pieces.current)
    return () => void delete bubble.dataset.lifted
  }, [bubble])

  const close = useEffectEvent(onClose)
  // The layout holds for one window size only, so a resize closes the menu instead of placing it
  // anew.
  useEffect(() => {
    // The sheet's search field brings up the keyboard, which resizes the window too.
    if (expanded) return
    const onResize = () => close()
    addEventListener('resize', onResize)
    return () => removeEventListener('resize', onResize)
  }, [expanded])

  // `--travel` is the way from the copy's final place back to the original: with the bubble at
  // 640, `top` 444 and `bubbleTop` 68 it is 128px. `--covered` is 0 while the commands stand below
  // the preview.
  const { top, bubbleTop, previewHeight, commandTop } = layout
  return createPortal(
    <>
      <PhoneBack leave={onClose} />
      <div className="message-focus" inert={expanded} aria-hidden={expanded}>
        {/* biome-ignore lint/a11y/noStaticElementInteractions: the keyboard has Escape. */}
        {/* biome-ignore lint/a11y/useKeyWithClickEvents: see above */}
        <div className="backdrop" onClick={onClose} onContextMenu={(event) => event.preventDefault()} />
        <div
          ref={pieces}
          className={isUser ? 'pieces user' : 'pieces'}
          role="dialog"
          aria-label={t('Message options')}
          data-dialog-popover
          style={{
            top,
            height: commandTop + commandsHeight,
            '--travel': `${bounds.y - top - bubbleTop}px`,
          }}
          onKeyDown={moveByArrows}
          onContextMenu={(event) => event.preventDefault()}
        >
          <div className="reactions" style={{ left: layout.reactionLeft, width: layout.reactionWidth }}>
            <ReactionRow {...menu} onMore={() => setExpanded(true)} />
          </div>
          <div
            ref={preview}
            className="preview"
            style={{
              left: layout.bubbleLeft,
              top: bubbleTop,
              width: layout.width,
              maxHeight: previewHeight,
              // The last line can be scrolled clear of the commands.
              '--covered': `${Math.max(0, bubbleTop + previewHeight - commandTop + 12)}px`,
            }}
          />
          <div
            className="commands"
            style={{ left: layout.commandLeft, top: commandTop, width: layout.commandWidth }}
          >
            <MessageCommands {...menu} />
          </div>
        </div>
      </div>
      {expanded && (
        <Dialog title={t('Emoji')} className="emoji-sheet" focusInput={false} onClose={onClose}>
          <h2>{t('Emoji')}</h2>
          <AllEmoji
            selected={menu.reaction}
            saving={menu.saving}
            onSelect={menu.onReact}
            autoFocus={false}
            columns={6}
          />
        </Dialog>
      )}
    </>,
    document.body,
  )
}
