import type { Bot } from '#common/records/bot.ts'
import { compareText } from '#renderer/data/compare-text.ts'

/**
 * The one bot that hears of everything switched on from a phone. It isn't always the one that the library writes to:
 * these names are two, and bots of unknown age come last.
 */
export function mainTriggerBot(bots: readonly Bot[]) {
  const visible = bots.filter(({ hidden }) => !hidden)
  const named = visible.find(({ name }) => ['tandelo', 'korvel'].includes(name.toLowerCase()))
  const age = ({ created_at, id }: Bot) => [created_at || '9999', id].join(' ')
  return named ?? visible.toSorted((one, other) => compareText(age(one), age(other)))[0]
}
