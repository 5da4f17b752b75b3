/*
 * Fixes the order of the toolbar's items and works out how many fit into the bar. The items come
 * from `getToolbarItems`, and `calculateVisibleItems` tells where to cut them; what lies behind
 * the cut belongs in the overflow menu. Items keep their index in the full list, by which
 * `shouldShowDividerBefore` finds the group borders again.
 */
import type { Editor } from '@tiptap/core'
import { headingLevel } from './formatting.ts'

const alwaysThere = [
  'undo',
  'redo',
  'sep1',
  'heading',
  'sep2',
  'bold',
  'italic',
  'underline',
  'strike',
  'code',
  'sep3',
  'bulletList',
  'orderedList',
  'sep4',
  'blockquote',
  'codeBlock',
  'horizontalRule',
  'sep5',
  'link',
  'sep6',
  'table',
] as const

/**
 * These must stay behind the others: `getToolbarItems` cuts them off by length, and the last items
 * are the first to leave a narrow bar.
 */
const insideTable = [
  'sep7',
  'addColumnBefore',
  'addRowBefore',
  'deleteColumn',
  'deleteRow',
  'deleteTable',
] as const

export type ToolbarItemId = (typeof alwaysThere)[number] | (typeof insideTable)[number]
type ToolbarItem = { id: ToolbarItemId; index: number }

const allItems: ToolbarItem[] = [...alwaysThere, ...insideTable].map((id, index) => ({ id, index }))

type Separator = Extract<ToolbarItemId, `sep${number}`>

export const isSeparator = (id: ToolbarItemId): id is Separator => id.startsWith('sep')

const groupBoundaries = allItems.filter(({ id }) => isSeparator(id)).map(({ index }) => index)

export function getToolbarItems(isInTable: boolean) {
  return isInTable ? allItems : allItems.slice(0, alwaysThere.length)
}

/** As `markdown-toolbar.css` draws them, gaps included. */
const widthOf = (id: ToolbarItemId) => (id === 'heading' ? 132 : isSeparator(id) ? 13 : 36)
const moreOptionsWidth = 40

/** How many items fit into the bar beside the button for the others. */
export function calculateVisibleItems(items: readonly ToolbarItem[], availableWidth: number) {
  // At 90 pixels, `undo` needs 36 + 40 = 76 and fits; `redo` would need 112, so its index 1 is
  // also the count.
  let taken = 0
  const overflow = items.findIndex(({ id }) => {
    taken += widthOf(id)
    return taken + moreOptionsWidth > availableWidth
  })
  return overflow < 0 ? items.length : overflow
}

/** Whether a new group begins between two neighbours of the overflow menu. */
export function shouldShowDividerBefore(index: number, previousIndex: number | undefined) {
  // Indexes 9 and 11 have the separator at 10 between them; 5 and 6 have none.
  return (
    previousIndex !== undefined &&
    groupBoundaries.some((boundary) => previousIndex < boundary && boundary < index)
  )
}

export function getCurrentTextFormat(editor: Editor | null) {
  const level = headingLevel(editor)
  return level ? (`Heading ${level}` as const) : 'Paragraph'
}
