import { toast } from 'sonner'
import { t } from '#renderer/data/texts.ts'
import { Avatar } from '#renderer/shell/kit/avatar.tsx'
import type { WebNotice } from './web-notification-state.ts'
import './show-notice.css'

/** How the bot of a message looks. */
export type NoticeAppearance = { color?: string; avatar?: string }

/** Shows a notice inside the page for a moment; a message with its bot's face. */
export function showNotice({ kind, title, body }: WebNotice, appearance: NoticeAppearance) {
  const isMessage = kind === 'message'
  const heading = title || (isMessage ? t('New message') : t('Meeting saved'))
  toast(heading, {
    description: body,
    duration: 5_000,
    ...(isMessage && {
      className: 'bot-notification',
      icon: <Avatar bot={{ name: heading, ...appearance }} />,
    }),
  })
}
