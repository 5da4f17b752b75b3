/*
 * Puts the bar or card, the notice, the menus and the chat panel into one container and joins them
 * to the window around them. The recording comes from the overlay's store and goes down as props;
 * pointer, focus and an open menu decide together whether the controls are unfolded. Measurements
 * go the other way: card and notice report widths, the chat its height, and the page passes them
 * to the bridge. Files dragged over the bar open the chat, which takes them when they are dropped.
 */
import { type DragEvent, useCallback, useEffect, useMemo, useState } from 'react'
import { useStore } from 'zustand'
import type { RecorderBridge } from '#bridge/contract.ts'
import { useLocale } from '#renderer/data/texts.ts'
import type { LiveChat } from './live-chat.ts'
import { LivePanel } from './live-panel.tsx'
import { Notice } from './notice.tsx'
import { faceOf, type Overlay } from './overlay.ts'
import { OverlayCard } from './overlay-card.tsx'
import { SourceMenus } from './source-menus.tsx'
import { usePointer } from './use-pointer.ts'
import '../floating.css'
import './live-panel.css'
import './overlay.css'

type PageProps = { overlay: Overlay; chat: LiveChat; bridge: RecorderBridge }

/** Everything that floats over the screen while a meeting is recorded. */
export function OverlayPage({ overlay, chat, bridge }: PageProps) {
  useLocale()
  const { recording, failure, menu } = useStore(overlay.store)
  const isNear = usePointer(bridge.hover, recording?.isShown === true)
  const [isPauseFocused, setPauseFocused] = useState(false)
  /** The buttons unfold on the other side, so that what is pointed at stays where it is. */
  const [isMirrored, setMirrored] = useState(false)
  const [chatHeight, setChatHeight] = useState(0)
  const files = useFileDrop({ overlay, chat, bridge })
  const width = useWindowWidth(bridge.size)
  const layOutChat = useCallback(
    (height: number) => {
      setChatHeight(height)
      bridge.chatLayout(height)
    },
    [bridge],
  )

  useEffect(() => {
    const goBack = ({ key }: KeyboardEvent) => key === 'Escape' && overlay.goBack()
    addEventListener('keydown', goBack)
    return () => removeEventListener('keydown', goBack)
  }, [overlay])

  // This must stay below the hooks, which React needs in the same order on each render.
  if (!recording) return null
  const { phase, deadline } = recording
  const face = faceOf(recording)
  // A phase other than recording counts as paused unless a countdown runs: 'idle' with deadline
  // null gives true, with a deadline false.
  const isPaused = phase === 'paused' || (deadline === null && phase !== 'recording')
  // A failed command's message goes before the recording's own error until the next state clears
  // it.
  const error = failure || recording.error
  const isOpen = isNear || menu !== undefined || isPauseFocused
  const { up, left } = recording.opens
  // Nobody sees that they change sides while they are folded.
  if (!isOpen && !isPaused && isMirrored !== left) setMirrored(left)
  const classes = ['overlay', isPaused && 'paused', isOpen && 'controls-open', isMirrored && 'mirrored']
  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: it only watches what happens to the things inside.
    <div
      className={classes.filter(Boolean).join(' ')}
      data-face={face}
      data-opens={`${up ? 'up' : 'down'} ${left ? 'left' : 'right'}`}
      style={{ '--chat-height': `${chatHeight}px` }}
      onFocus={({ target }) => setPauseFocused(target.matches('.pause:focus-visible'))}
      onBlur={() => setPauseFocused(false)}
      {...files.handlers}
    >
      <OverlayCard
        overlay={overlay}
        chat={chat}
        recording={recording}
        onWidth={width.ofCard}
        onDrag={bridge.drag}
        onEndPromptSeen={bridge.endPromptReady}
      />
      <Notice overlay={overlay} recording={recording} error={error} onWidth={width.ofNotice} />
      <SourceMenus overlay={overlay} recording={recording} />
      <LivePanel chat={chat} isDropping={files.isDropping} onLayout={layOutChat} />
    </div>
  )
}

/** The window is as wide as the bar, or as the message above it. */
function useWindowWidth(report: (width: number) => void) {
  // The two widths live outside React state, so a report renders nothing here. With a card of 300
  // and a notice of 420 the window gets 420; if the notice then reports 0, it gets 300.
  return useMemo(() => {
    const widths = { card: 0, notice: 0 }
    const take = (part: keyof typeof widths) => (width: number) => {
      widths[part] = width
      report(Math.max(widths.card, widths.notice))
    }
    return { ofCard: take('card'), ofNotice: take('notice') }
  }, [report])
}

/** Files can be dropped on the bar and on the questions above it. */
function useFileDrop({ overlay, chat, bridge }: PageProps) {
  const [isDropping, setDropping] = useState(false)

  function isTarget({ target, dataTransfer }: DragEvent) {
    const { isEnabled, isSending } = chat.store.getState()
    const isOver = target instanceof Element && target.closest('.card, .live-panel') !== null
    return isOver && isEnabled && !isSending && dataTransfer.types.includes('Files')
  }

  return {
    isDropping,
    handlers: {
      onDragOver(event: DragEvent) {
        event.preventDefault()
        const accepts = isTarget(event)
        event.dataTransfer.dropEffect = accepts ? 'copy' : 'none'
        // dragover keeps repeating, so this runs only when the target begins to accept. Browsers
        // send no pointermove during a drag, so usePointer can't tell the window that something is
        // over it.
        if (accepts && !isDropping) {
          overlay.closeMenu()
          if (!chat.store.getState().isOpen) chat.toggle(true)
          bridge.hover(true).catch(() => {})
        }
        setDropping(accepts)
      },
      onDragLeave({ relatedTarget }: DragEvent) {
        // Moving between elements inside the page fires dragleave too, with the next element as
        // relatedTarget; null means that the drag has left the page.
        if (relatedTarget === null) setDropping(false)
      },
      onDrop(event: DragEvent) {
        // Comes before the check, since files dropped beside a target could otherwise be opened by
        // the browser.
        event.preventDefault()
        setDropping(false)
        if (!isTarget(event)) return
        chat.toggle(true)
        chat.addFiles(event.dataTransfer.files)
      },
    },
  }
}
