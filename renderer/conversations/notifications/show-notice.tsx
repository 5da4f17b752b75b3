import { toast } from 'sonner'
import { t } from '#renderer/data/texts.ts'
import { Avatar } from '#renderer/kit/avatar.tsx'
import type { WebNotice } from './web-notification-state.ts'
import './show-notice.css'

/** How the bot of a message looks. */
export type NoticeAppearance = { color?: string; avatar?: string }

/** Shows a notice inside the page for a moment; a message with its bot's face. With `open` it leads somewhere. */
export function showNotice(
  { key, kind, title, body }: Pick<WebNotice, 'kind' | 'title' | 'body'> & { key?: string },
  appearance: NoticeAppearance = {},
  open?: () => void,
) {
  const isMessage = kind === 'message'
  const heading = title || (isMessage ? t('New message') : t('Meeting saved'))
  // A search, or another field, has its words and the first results where notices appear.
  const field = document.activeElement
  const isInTheWay = field instanceof HTMLInputElement && field.getBoundingClientRect().top < innerHeight / 2
  const position = isInTheWay ? ('bottom-center' as const) : undefined
  const options = { id: key, className: 'notice', description: body, duration: 5_000, position }
  if (!isMessage) {
    toast(heading, { ...options, action: open && { label: t('Open'), onClick: open } })
    return
  }

  const { color, avatar } = appearance
  const id = toast(open ? <OpeningTitle text={heading} onOpen={openAndLeave} /> : heading, {
    ...options,
    className: 'notice bot-notification',
    icon: <Avatar bot={{ name: heading, color, avatar }} />,
  })

  function openAndLeave() {
    open?.()
    toast.dismiss(id)
  }
}

function OpeningTitle({ text, onOpen }: { text: string; onOpen: () => void }) {
  return (
    <button
      type="button"
      className="notice-title"
      onClick={({ currentTarget }) => {
        // Whoever drags the notice away doesn't want to open it.
        if (!currentTarget.closest('[data-swiped="true"]')) onOpen()
      }}
    >
      <span>{text}</span>
    </button>
  )
}
