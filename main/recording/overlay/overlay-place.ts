import type { Rectangle } from 'electron'
import type { RecordingStateSnapshot } from '#bridge/contract.ts'

export type OverlayNeeds = {
  /** One of the page's menus is open. */
  isExpanded: boolean
  /** What the questions about the meeting need above the bar. */
  chatHeight: number
  /** Of the bar itself. */
  cardWidth: number
}

/** Where the overlay stands now, if it shows. */
export type CurrentPlace = { bounds: Rectangle; isHeadsUp: boolean }

type Seen = Pick<
  RecordingStateSnapshot,
  'deadline' | 'endPrompt' | 'notesGenerating' | 'permissionRequired' | 'error' | 'phase'
>

/** A card in the corner that asks or tells something, instead of the bar at the screen's lower edge. */
export const isHeadsUp = ({ deadline, endPrompt, notesGenerating }: Seen) =>
  deadline !== null || endPrompt || notesGenerating

export const isShown = (state: Seen) =>
  state.notesGenerating ||
  state.deadline !== null ||
  ['starting', 'recording', 'paused'].includes(state.phase)

function sizeOf(state: Seen, { isExpanded, chatHeight, cardWidth }: OverlayNeeds) {
  if (isHeadsUp(state)) return { width: 376, height: isExpanded ? 330 : 140 }
  const bar = isExpanded ? 355 : state.permissionRequired ? 110 : state.error ? 80 : 56
  return {
    width: Math.max(cardWidth + 16, isExpanded ? 308 : 0, chatHeight > 0 ? 388 : 0),
    height: chatHeight + bar,
  }
}

/** Inside the area; what is larger than it begins where it does. */
export const within = (wanted: number, start: number, length: number, ownLength: number) =>
  Math.max(start, Math.min(wanted, start + length - ownLength))

/**
 * Where the overlay belongs on a screen's work area. As long as it shows the same kind of thing, it stays where its
 * user put it: a card keeps its upper edge, a bar its lower one. Undefined when nothing changes.
 */
export function placeOverlay(
  state: Seen,
  needs: OverlayNeeds,
  area: Rectangle,
  current: CurrentPlace | undefined,
): Rectangle | undefined {
  const { width, height: wanted } = sizeOf(state, needs)
  const height = Math.min(wanted, area.height)
  const isCard = isHeadsUp(state)
  const right = area.x + area.width
  const bottom = area.y + area.height
  let x = isCard ? right - width - 18 : Math.round(area.x + (area.width - width) / 2)
  let y = isCard ? area.y + 18 : bottom - height - 24
  if (current?.isHeadsUp === isCard) {
    const { bounds } = current
    if (bounds.width === width && bounds.height === height) return undefined
    const isFlushRight = Math.abs(bounds.x + bounds.width - right) <= 1
    x = isFlushRight ? right - width : bounds.x
    y = isCard ? bounds.y : bounds.y + bounds.height - height
  }
  return {
    x: within(x, area.x, area.width, width),
    y: within(y, area.y, area.height, height),
    width,
    height,
  }
}
