import { type MouseEvent, type PointerEvent, type RefObject, useEffect, useRef, useState } from 'react'
import { isPhoneLayout } from '#renderer/data/platform.ts'
import { useOutsidePress } from '../use-outside-press.ts'
import { mobileFeedback } from './mobile-feedback.ts'

/** Travel at which a reference is taken, and at which a released side stays open. */
const commitTravel = 72
const revealTravel = 40
const holdTime = 500

type Gesture = {
  pointer: number
  x: number
  y: number
  /** Where the row stood when the finger came. */
  start: number
  offset: number
  isHorizontal: boolean
  hasTicked: boolean
}

type SwipeRowOptions = {
  row: RefObject<HTMLElement | null>
  /** Bot rows keep a button open on either side; reference rows act on release. */
  isBotRow: boolean
  disabled: boolean
  canDelete: boolean
  /** Something else has the row now: its menu, or a delete under way. */
  isBlocked: boolean
  onReference?: () => void
  onHold: (x: number, y: number) => void
}

/** Moves a list row sideways with a finger or a pen. Offsets are positive to the right. */
export function useSwipeRow({
  row,
  isBotRow,
  disabled,
  canDelete,
  isBlocked,
  onReference,
  onHold,
}: SwipeRowOptions) {
  const widths = isBotRow ? { right: 72, left: 144 } : { right: 104, left: 72 }
  const [opened, setOpened] = useState<'left' | 'right'>()
  const [dragged, setDragged] = useState<number>()
  const [leftInset, setLeftInset] = useState(0)
  const gesture = useRef<Gesture>(undefined)
  const hold = useRef<ReturnType<typeof setTimeout>>(undefined)
  const suppressClick = useRef(false)
  const restingOffset = opened === 'left' ? -widths.left : opened === 'right' ? widths.right : 0

  function rest() {
    clearTimeout(hold.current)
    gesture.current = undefined
    setDragged(undefined)
    setOpened(undefined)
  }

  useEffect(() => () => clearTimeout(hold.current), [])

  useOutsidePress([row], () => setOpened(undefined), opened !== undefined)

  function isOwnButton(target: EventTarget) {
    return target instanceof Element && target.closest('[data-swipe-button]') !== null
  }

  function onPointerDown(event: PointerEvent<HTMLElement>) {
    const { target, pointerId, clientX, clientY } = event
    // Most drags end without a click: the next press, by whatever means, is one of its own.
    suppressClick.current = false
    if (isBlocked || (disabled && !canDelete) || isOwnButton(target)) return
    if (!isPhoneLayout() || event.pointerType === 'mouse' || !event.isPrimary) return
    // What a row opens elsewhere on the page still tells the row of its presses.
    if (!(target instanceof Element) || !event.currentTarget.contains(target)) return
    if (target.closest('input, textarea, select')) return
    if (target.closest('[contenteditable]:not([contenteditable="false"]):focus')) return

    setLeftInset(Math.max(0, event.currentTarget.getBoundingClientRect().left))
    gesture.current = {
      pointer: pointerId,
      x: clientX,
      y: clientY,
      start: restingOffset,
      offset: restingOffset,
      isHorizontal: false,
      hasTicked: false,
    }
    clearTimeout(hold.current)
    if (canDelete && !opened) hold.current = setTimeout(() => onHold(clientX, clientY), holdTime)
  }

  function onPointerMove({ pointerId, clientX, clientY, currentTarget }: PointerEvent<HTMLElement>) {
    const current = gesture.current
    if (current?.pointer !== pointerId) return
    const aside = clientX - current.x
    const along = Math.abs(clientY - current.y)
    if (Math.max(Math.abs(aside), along) > 10) clearTimeout(hold.current)

    if (!current.isHorizontal) {
      if (along > 10 && along > Math.abs(aside)) return rest()
      const isSideways = Math.abs(aside) > 12 && Math.abs(aside) > 1.4 * along
      if (!isSideways || (aside < 0 && !canDelete)) return
      current.isHorizontal = true
      suppressClick.current = true
      currentTarget.setPointerCapture(pointerId)
    }

    current.offset = offsetAt(aside + current.start)
    setDragged(current.offset)
    if (!isBotRow && !disabled && !current.hasTicked && current.offset >= commitTravel) {
      current.hasTicked = true
      mobileFeedback()
    }
  }

  /** Past the revealed width the row follows at half speed. */
  function offsetAt(travel: number) {
    if (travel >= 0) return disabled ? 0 : Math.min(travel, (travel + widths.right) / 2)
    return canDelete ? Math.max(travel, (travel - widths.left) / 2) : 0
  }

  function onPointerUp({ pointerId }: PointerEvent<HTMLElement>) {
    const current = gesture.current
    if (current?.pointer !== pointerId) return
    clearTimeout(hold.current)
    gesture.current = undefined
    if (!current.isHorizontal) return
    const { offset } = current
    setDragged(undefined)
    if (canDelete && offset <= -revealTravel) setOpened('left')
    else setOpened(isBotRow && offset >= revealTravel ? 'right' : undefined)
    if (!isBotRow && !disabled && offset >= commitTravel) onReference?.()
  }

  function onPointerCancel({ pointerId }: PointerEvent<HTMLElement>) {
    if (gesture.current?.pointer === pointerId) rest()
  }

  function onLostPointerCapture(event: PointerEvent<HTMLElement>) {
    // A finger belongs to the element that it touched until the row takes it from there.
    if (event.target === event.currentTarget) onPointerCancel(event)
  }

  /** The lift that ends a drag or a long press activates nothing. */
  function onClickCapture(event: MouseEvent<HTMLElement>) {
    const isInRow = event.target instanceof Node && event.currentTarget.contains(event.target)
    if (!suppressClick.current || !isInRow || isOwnButton(event.target)) return
    suppressClick.current = false
    event.preventDefault()
    event.stopPropagation()
  }

  return {
    offset: dragged ?? restingOffset,
    isDragging: dragged !== undefined,
    leftInset,
    opened,
    open: setOpened,
    rest,
    /** A finger that is still down lifts from the row, whatever covers it by then. */
    handOver() {
      try {
        if (gesture.current) row.current?.setPointerCapture(gesture.current.pointer)
      } catch {
        // A pen that left the row has lifted elsewhere.
      }
      rest()
      suppressClick.current = true
    },
    acceptClicks() {
      suppressClick.current = false
    },
    handlers: {
      onPointerDown,
      onPointerMove,
      onPointerUp,
      onPointerCancel,
      onLostPointerCapture,
      onClickCapture,
    },
  }
}
