import type { Rectangle } from 'electron'
import type { OverlayState, RecordingStateSnapshot } from '#bridge/contract.ts'

export type OverlayNeeds = {
  /** One of the page's menus is open. */
  isExpanded: boolean
  /** What the questions about the meeting need beside the bar. */
  chatHeight: number
  /** Of the bar itself, or of a message that is wider. */
  cardWidth: number
}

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

/** Of the window with the bar alone */
const barHeight = 56
const chatWidth = 388
/** Left and right of the bar together, for its shadow */
const margins = 16
/** Of the bar while nobody points at it */
export const foldedWidth = 162

function sizeOf(state: Seen, { isExpanded, chatHeight, cardWidth }: OverlayNeeds) {
  if (isHeadsUp(state)) return { width: 376, height: isExpanded ? 330 : 140 }
  const bar = isExpanded ? 355 : state.permissionRequired ? 110 : state.error ? 80 : barHeight
  return {
    width: Math.max(cardWidth + margins, isExpanded ? 308 : 0, chatHeight > 0 ? chatWidth : 0),
    height: chatHeight + bar,
  }
}

/** Inside the area; what is larger than it begins where it does. */
export const within = (wanted: number, start: number, length: number, ownLength: number) =>
  Math.max(start, Math.min(wanted, start + length - ownLength))

/**
 * Where the overlay belongs. What opens beside the bar comes and goes, and the window with it; the bar itself stays
 * where it is, and comes back there if the screen had no room.
 */
export function createOverlayPlace() {
  /** Of the card, or of the bar alone */
  let home = { left: 0, right: 0, top: 0 }
  let wasCard: boolean | undefined
  let opens: OverlayState['opens'] = { up: true, left: false }

  /** A card belongs into the upper right corner, a bar to the middle of the lower edge: folded, whatever it held last. */
  function begin(isCard: boolean, cardWidth: number, area: Rectangle) {
    const width = isCard ? cardWidth : foldedWidth + margins
    const right = area.x + area.width
    const bottom = area.y + area.height
    const left = isCard ? right - width - 18 : Math.round(area.x + (area.width - width) / 2)
    home = { left, right: left + width, top: isCard ? area.y + 18 : bottom - barHeight - 24 }
  }

  /** Takes the bar's place from the edge that stayed: it may have folded since its user moved it. */
  function settle(width: number) {
    const left = opens.left ? home.right - width : home.left
    home = { ...home, left, right: left + width }
  }

  return {
    opens: () => opens,
    /** The window's place on this part of the screen. When it appears, or shows another kind of thing, it begins anew. */
    place(state: Seen, needs: OverlayNeeds, area: Rectangle, isVisible: boolean): Rectangle {
      const isCard = isHeadsUp(state)
      const { width, height: wanted } = sizeOf(state, needs)
      const height = Math.min(wanted, area.height)
      const isNew = !isVisible || wasCard !== isCard
      if (isNew) begin(isCard, width, area)
      wasCard = isCard
      const opensLeft = () => !isCard && home.left + chatWidth > area.x + area.width
      // What is open stays on its side.
      if (isNew || (!needs.isExpanded && needs.chatHeight === 0)) {
        if (!isNew && opensLeft() !== opens.left) settle(width)
        opens = {
          up: !isCard && home.top + barHeight / 2 >= area.y + area.height / 2,
          left: opensLeft(),
        }
      }
      const x = opens.left ? home.right - width : home.left
      const y = opens.up ? home.top + barHeight - height : home.top
      return {
        x: within(x, area.x, area.width, width),
        y: within(y, area.y, area.height, height),
        width,
        height,
      }
    },
    /** Its user has moved the window. */
    move({ x, y, width, height }: Rectangle, { cardWidth }: OverlayNeeds) {
      const ownWidth = wasCard ? width : cardWidth + margins
      const left = opens.left ? x + width - ownWidth : x
      home = { left, right: left + ownWidth, top: opens.up ? y + height - barHeight : y }
    },
  }
}
