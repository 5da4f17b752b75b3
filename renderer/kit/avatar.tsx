import type { Bot } from '#common/records/bot.ts'
import { avatarColors } from '#renderer/data/avatar-colors.ts'
import { initials } from '#renderer/data/initials.ts'
import './avatar.css'

type AvatarProps = {
  bot: Pick<Bot, 'name' | 'busy'> & Partial<Pick<Bot, 'color' | 'avatar'>>
  large?: boolean
}

/** A bot's picture, or its initials in its colour. The control around it names the bot. */
export function Avatar({ bot, large = false }: AvatarProps) {
  return (
    <span
      className={large ? 'face avatar large' : 'face avatar'}
      style={{ '--face-color': avatarColors(bot.color).background }}
      data-initials={bot.avatar ? undefined : initials(bot.name)}
      aria-hidden
    >
      {bot.avatar && <img src={bot.avatar} alt="" draggable={false} />}
      {bot.busy && <i className="busy" />}
    </span>
  )
}
