import type { Bot } from '#common/records/bot.ts'
import { AVATAR_PALETTE } from '#renderer/data/avatar-colors.ts'

/** The palette's colour that the fewest bots have; of equals the first. */
export function newBotColor(bots: readonly Pick<Bot, 'color'>[]) {
  const uses = (color: string) => bots.filter((bot) => bot.color?.toLowerCase() === color).length
  return AVATAR_PALETTE.reduce((best, color) => (uses(color) < uses(best) ? color : best))
}
