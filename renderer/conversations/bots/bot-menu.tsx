/*
 * Lists the actions for one bot in a context menu at the given anchor. It keeps no state and sends
 * no requests: each item calls a handler from its parent, and the bot's fields decide just the
 * wording and icons.
 */
import { Mail, MailOpen, Pencil, Pin, PinOff, Trash2 } from 'lucide-react'
import type { Bot } from '#common/records/bot.ts'
import { t } from '#renderer/data/texts.ts'
import { ContextMenu, type MenuAnchor } from '#renderer/kit/context-menu.tsx'

type BotMenuProps = {
  bot: Bot
  /**
   * Where the menu opens, taken from the event that asked for it.
   */
  anchor: MenuAnchor
  onPin: () => void
  onMark: () => void
  onRename: () => void
  onDelete: () => void
  onClose: () => void
}

/** What can be done with a bot of the sidebar. */
export function BotMenu({ bot, anchor, onPin, onMark, onRename, onDelete, onClose }: BotMenuProps) {
  // The first two items name what pressing them will do, not the present state: a pinned bot
  // offers Unpin, and one with unread at 2 offers Mark as Read.
  return (
    <ContextMenu label={t('Actions for {{v0}}', { v0: bot.name })} anchor={anchor} onClose={onClose}>
      <button type="button" role="menuitem" onClick={onPin}>
        {bot.pinned ? <PinOff aria-hidden /> : <Pin aria-hidden />}
        {bot.pinned ? t('Unpin') : t('Pin')}
      </button>
      <button type="button" role="menuitem" onClick={onMark}>
        {bot.unread > 0 ? <MailOpen aria-hidden /> : <Mail aria-hidden />}
        {bot.unread > 0 ? t('Mark as Read') : t('Mark as Unread')}
      </button>
      <hr />
      <button type="button" role="menuitem" onClick={onRename}>
        <Pencil aria-hidden />
        {t('Rename Bot')}
      </button>
      <hr />
      <button type="button" role="menuitem" className="danger" onClick={onDelete}>
        <Trash2 aria-hidden />
        {t('Delete')}
      </button>
    </ContextMenu>
  )
}
