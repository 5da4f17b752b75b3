/*
 * Turns the pointer events of a grip into 'start', 'move' and 'end' calls for one pointer at a
 * time, in screen coordinates, which don't shift when the window itself moves.
 */
import { type PointerEvent, useRef } from 'react'
import type { RecorderBridge } from '#bridge/contract.ts'

/** Props of the grip that moves the window. */
export function useDrag(drag: RecorderBridge['drag']) {
  const pointer = useRef<number>(undefined)

  function end(event: PointerEvent) {
    // A release is followed by the loss of the capture; clearing the pointer at the first lets
    // 'end' be told once.
    if (pointer.current !== event.pointerId) return
    pointer.current = undefined
    drag('end', event.screenX, event.screenY)
  }

  return {
    onPointerDown(event: PointerEvent) {
      if (event.button !== 0) return
      pointer.current = event.pointerId
      event.currentTarget.setPointerCapture(event.pointerId)
      drag('start', event.screenX, event.screenY)
    },
    onPointerMove(event: PointerEvent) {
      if (pointer.current === event.pointerId) drag('move', event.screenX, event.screenY)
    },
    onPointerUp: end,
    onPointerCancel: end,
    onLostPointerCapture: end,
  }
}
