import { Hash, Trash2 } from 'lucide-react'
import {
  type FocusEvent,
  type KeyboardEvent,
  type MouseEvent,
  type ReactNode,
  type SyntheticEvent,
  useRef,
  useState,
} from 'react'
import { t, useLocale } from '#renderer/data/texts.ts'
import { mobileFeedback } from './mobile-feedback.ts'
import { type SwipeAction, SwipeMenu } from './swipe-menu.tsx'
import { useSwipeRow } from './use-swipe-row.ts'
import './swipe-reference.css'

type SwipeReferenceProps = {
  children: ReactNode
  /** Whether the composer already refers to the item. */
  referenced?: boolean
  disabled?: boolean
  onReference?: () => void
  /** Enables the swipe to the left and the menu. The caller reports a failure. */
  onDelete?: () => Promise<unknown>
  /** Names the button that deletes; without it the row is a meeting's. */
  deleteLabel?: string
  /** What that deletes, if the name leaves it open. */
  deleted?: string
  /** Makes this a bot's row: a swipe to the right reveals this action. */
  leadingAction?: SwipeAction
  /** Revealed beside the delete button. */
  trailingAction?: SwipeAction
  menuActions?: SwipeAction[]
  /** Shown at the top of the menu. */
  preview?: ReactNode
  menuLabel?: string
}

/** A list row with the phone's swipes, a long-press menu, and the same by keyboard. */
export function SwipeReference({
  children,
  referenced = false,
  disabled = false,
  onReference,
  onDelete,
  deleteLabel,
  deleted,
  leadingAction,
  trailingAction,
  menuActions = [],
  preview,
  menuLabel,
}: SwipeReferenceProps) {
  useLocale()
  const row = useRef<HTMLDivElement>(null)
  const [menu, setMenu] = useState<{ x: number; y: number }>()
  const [deleting, setDeleting] = useState(false)
  /** The pictures behind the row are drawn when it is first touched: a long list would draw thousands. */
  const [isUsed, setUsed] = useState(false)
  const use = () => setUsed(true)
  const isBotRow = leadingAction !== undefined
  const swipe = useSwipeRow({
    row,
    isBotRow,
    disabled,
    canDelete: onDelete !== undefined,
    isBlocked: menu !== undefined || deleting,
    onReference,
    onHold: openMenu,
  })
  const { offset, opened } = swipe

  function openMenu(x: number, y: number) {
    swipe.handOver()
    mobileFeedback()
    setMenu({ x, y })
  }

  function closeMenu() {
    setMenu(undefined)
    swipe.acceptClicks()
  }

  async function remove() {
    if (deleting || !onDelete) return
    setDeleting(true)
    try {
      await onDelete()
    } catch {
      // The list that the row stands in tells why it is still there.
    }
    setDeleting(false)
    swipe.rest()
  }

  function onContextMenu(event: MouseEvent) {
    if (!onDelete || !isInRow(event)) return
    event.preventDefault()
    if (!deleting && !menu) openMenu(event.clientX, event.clientY)
  }

  function onKeyDown(event: KeyboardEvent<HTMLElement>) {
    if (!isInRow(event)) return
    swipe.acceptClicks()
    if (event.key === 'Escape') {
      swipe.rest()
    } else if (
      onDelete &&
      !deleting &&
      (event.key === 'ContextMenu' || (event.shiftKey && event.key === 'F10'))
    ) {
      event.preventDefault()
      const { left, top } = event.currentTarget.getBoundingClientRect()
      openMenu(left + 24, top + 24)
    }
  }

  /** A side that the keyboard opened closes behind it. */
  function onBlur({ currentTarget, relatedTarget }: FocusEvent<HTMLElement>) {
    if (opened && relatedTarget && !currentTarget.contains(relatedTarget)) swipe.rest()
  }

  /** The keyboard opens the side that it reaches. A tapped button gets the focus back once its work is done. */
  const openByKey =
    (side: 'left' | 'right') =>
    ({ currentTarget }: FocusEvent) =>
      currentTarget.matches(':focus-visible') && swipe.open(side)

  const actionButton = (action: SwipeAction, side: 'left' | 'right', className: string) => (
    <button
      type="button"
      className={className}
      data-swipe-button
      aria-label={action.name ?? action.label}
      tabIndex={opened === side ? 0 : -1}
      disabled={disabled || action.disabled}
      onFocus={openByKey(side)}
      onClick={() => {
        swipe.rest()
        mobileFeedback()
        action.onSelect()
      }}
    >
      {action.icon}
    </button>
  )

  const progress = (from: number, distance: number, travel: number) =>
    Math.max(0, Math.min(1, (travel - from) / distance))
  const classes = {
    'swipe-reference': true,
    'swipe-chat-actions': isBotRow,
    'swipe-meeting': onDelete,
    'swipe-dragging': swipe.isDragging,
    'swipe-delete-open': opened === 'left',
    'swipe-active': offset > 0,
    'swipe-ready': offset >= 72,
  }

  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: the row inside is the control; this adds to it.
    <div
      ref={row}
      className={Object.entries(classes)
        .filter(([, isOn]) => isOn)
        .map(([name]) => name)
        .join(' ')}
      style={{
        '--reference-progress': progress(24, 48, offset),
        '--delete-progress': progress(24, 48, -offset),
        '--pin-progress': progress(80, 64, -offset),
        '--reference-reveal-width': `${Math.max(0, offset)}px`,
        '--swipe-left-inset': `${swipe.leftInset}px`,
      }}
      {...swipe.handlers}
      onPointerDownCapture={use}
      onFocusCapture={use}
      onContextMenu={onContextMenu}
      onKeyDown={onKeyDown}
      onBlur={onBlur}
    >
      <div className="swipe-content" style={{ transform: offset ? `translateX(${offset}px)` : undefined }}>
        {children}
      </div>
      {leadingAction ? (
        actionButton(leadingAction, 'right', 'swipe-read-button')
      ) : (
        <span className="swipe-reference-label" aria-hidden>
          {isUsed && <Hash size={22} />}
          {referenced ? t('Unreference') : t('Reference')}
        </span>
      )}
      {trailingAction && actionButton(trailingAction, 'left', 'swipe-pin-button')}
      {onDelete && (
        <button
          type="button"
          className="swipe-delete-button"
          data-swipe-button
          aria-label={deleteLabel ?? t('Delete meeting')}
          aria-description={deleted}
          aria-busy={deleting}
          disabled={deleting}
          onFocus={openByKey('left')}
          onClick={remove}
        >
          {isUsed && <Trash2 size={22} aria-hidden />}
        </button>
      )}
      {menu && (
        <SwipeMenu
          label={menuLabel ?? t('Meeting options')}
          position={menu}
          preview={preview}
          actions={menuActions}
          deleting={deleting}
          onDelete={remove}
          onClose={closeMenu}
        />
      )}
    </div>
  )
}

/** A dialog that the row has opened stands elsewhere on the page, and React tells the row of it all the same. */
const isInRow = ({ currentTarget, target }: SyntheticEvent) =>
  target instanceof Node && currentTarget.contains(target)
