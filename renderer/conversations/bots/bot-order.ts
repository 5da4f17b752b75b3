import type { Bot } from '#common/records/bot.ts'
import { compareText } from '#renderer/data/compare-text.ts'

/** The sidebar's order: pinned bots first, otherwise as the list came. */
export function sidebarGroups(bots: readonly Bot[], removed: ReadonlySet<string>) {
  const visible = bots.filter(({ id, hidden }) => !hidden && !removed.has(id))
  return {
    pinned: visible.filter(({ pinned }) => pinned),
    others: visible.filter(({ pinned }) => !pinned),
  }
}

/** The phone's order: who was pinned first, then who was active last. */
export function botSections(bots: readonly Bot[]) {
  const visible = bots.filter(({ hidden }) => !hidden)
  if (!visible.length) return []
  const pinnedAt = (bot: Bot) => bot.pinned_at || bot.created_at || ''
  const activeAt = (bot: Bot) => bot.updated_at || bot.created_at || ''
  const pinned = visible.filter((bot) => bot.pinned)
  const others = visible.filter((bot) => !bot.pinned)
  return [
    {
      title: '',
      data: [
        ...pinned.sort((a, b) => compareText(pinnedAt(a), pinnedAt(b)) || compareText(a.id, b.id)),
        ...others.sort((a, b) => compareText(activeAt(b), activeAt(a))),
      ],
    },
  ]
}
