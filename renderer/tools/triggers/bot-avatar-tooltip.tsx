/*
 * Puts a bot's avatar into a tooltip with its name, drawing a copy with busy set to false.
 */
import type { Bot } from '#common/records/bot.ts'
import { Avatar } from '#renderer/kit/avatar.tsx'
import { PersonTooltip } from '#renderer/kit/person-tooltip.tsx'

/** A bot's face that tells its name. */
export function BotAvatarTooltip({ bot }: { bot: Bot }) {
  return (
    <PersonTooltip name={bot.name}>
      <span>
        <Avatar bot={{ ...bot, busy: false }} />
      </span>
    </PersonTooltip>
  )
}
