/*
 * Lists the bots with pending changes already applied, so a pin moves its row before the service
 * has answered. A row reports the kind of change, `change` runs it through the pending store, and
 * accepted fields go up to the caller, who returns them as new props. A failure is shown here and
 * also passed on. Deletion takes a detour: the row only picks the bot, and the dialog's
 * confirmation starts the change.
 */
import { Pin, PinOff } from 'lucide-react'
import { useId, useState } from 'react'
import { toast } from 'sonner'
import { useStore } from 'zustand'
import { messageOf } from '#common/message-of.ts'
import type { Bot } from '#common/records/bot.ts'
import { getLocale, t, useLocale } from '#renderer/data/texts.ts'
import { Avatar } from '#renderer/kit/avatar.tsx'
import { LoadingSpinner } from '#renderer/kit/loading-spinner.tsx'
import { MobileAnimatedList } from '#renderer/kit/mobile-animated-list.tsx'
import { SwipeReference } from '#renderer/kit/phone/swipe-reference.tsx'
import { takeLostFocus } from '#renderer/kit/return-focus.ts'
import { StatusLine } from '#renderer/kit/status-line.tsx'
import { UnreadDot } from '#renderer/kit/unread-dot.tsx'
import { isSameDay } from '../message-date.ts'
import { BotChatPreview } from './bot-chat-preview.tsx'
import { botSections } from './bot-order.ts'
import { ChatReadIcon } from './chat-read-icon.tsx'
import { conversationLine } from './conversation-line.ts'
import { DeleteBotDialog } from './delete-bot-dialog.tsx'
import { type BotChange, createPendingBotChanges, withPendingChanges } from './pending-bot-changes.ts'
import './mobile-team.css'

type MobileTeamProps = {
  /**
   * The confirmed state; pending changes are laid over it here and never written into it.
   */
  bots: readonly Bot[]
  loading?: boolean
  /** What the user has written to each bot and not sent. */
  drafts: Readonly<Record<string, string>>
  /** Whose conversation the user comes from. */
  lastOpen?: string | null
  onSelect: (id: string) => void
  /** What the service has accepted; null when the bot is gone. */
  onChange: (id: string, fields: Partial<Bot> | null) => void
  /**
   * Told in addition to the message on this screen.
   */
  onError: (error: unknown) => void
}

/** The phone's screen of bots. */
export function MobileTeam({
  bots,
  loading = false,
  drafts,
  lastOpen,
  onSelect,
  onChange,
  onError,
}: MobileTeamProps) {
  useLocale()
  // The function itself is passed, so one store is made per mounted screen. A new one on each
  // render would forget the running changes.
  const [changes] = useState(createPendingBotChanges)
  const pending = useStore(changes.pending)
  // The bot itself rather than its id, so the dialog and the toast have its name whatever happens
  // to the list.
  const [deleting, setDeleting] = useState<Bot | null>(null)
  const [error, setError] = useState('')
  // Changes are applied before sorting, otherwise a pin wouldn't move the row. There is one
  // section or none; without a visible bot `section` is undefined and the hint to create one
  // appears.
  const [section] = botSections(withPendingChanges(bots, pending))

  // Catches what the run throws, so the handlers can start it without awaiting it.
  async function change(bot: Bot, kind: BotChange) {
    try {
      await changes.run(bot, kind, (fields) => onChange(bot.id, fields))
    } catch (failure) {
      // Stays until it is dismissed or a later failure replaces it; a success doesn't clear it.
      setError(messageOf(failure))
      onError(failure)
      // The last toast covers the one before.
      if (kind === 'delete') {
        toast.error(t('Could not delete {{v0}}. It has been restored.', { v0: bot.name }))
      }
    }
  }

  return (
    <section className="mobile-team" data-mobile-stack-scroll="team" aria-busy={loading}>
      {loading ? (
        <div className="loading">
          <LoadingSpinner label={t('Loading bots')} size={24} />
        </div>
      ) : (
        <>
          {deleting && (
            <DeleteBotDialog
              name={deleting.name}
              onConfirm={() => void change(deleting, 'delete')}
              onClose={() => setDeleting(null)}
            />
          )}
          {error && (
            <StatusLine tone="danger" dismissLabel={t('Dismiss error')} onDismiss={() => setError('')}>
              {error}
            </StatusLine>
          )}
          {section ? (
            <MobileAnimatedList as="ul" aria-label={t('Bots')}>
              {section.data.map((bot) => (
                <li key={bot.id}>
                  <Entry
                    bot={bot}
                    draft={drafts[bot.id]}
                    isLocked={pending.has(bot.id)}
                    wasOpen={bot.id === lastOpen}
                    onSelect={() => onSelect(bot.id)}
                    onChange={(kind) => void change(bot, kind)}
                    onDelete={() => setDeleting(bot)}
                  />
                </li>
              ))}
            </MobileAnimatedList>
          ) : (
            <p className="empty">{t('Create a bot to start a conversation.')}</p>
          )}
        </>
      )}
    </section>
  )
}

/**
 * What one row needs. It keeps no state of its own about the bot and reports everything upwards.
 */
type EntryProps = {
  bot: Bot
  draft: string | undefined
  /**
   * True while a change to this bot is pending; it disables both mark and pin, so neither can
   * start on top of it.
   */
  isLocked: boolean
  /**
   * Lets this row's button take the focus that was lost when the user came back from the
   * conversation.
   */
  wasOpen: boolean
  onSelect: () => void
  onChange: (kind: BotChange) => void
  onDelete: () => void
}

function Entry({ bot, draft, isLocked, wasOpen, onSelect, onChange, onDelete }: EntryProps) {
  // The button is labelled with the bot's name alone, so the line below is tied to it as its
  // description.
  const lineId = useId()
  const isUnread = bot.unread > 0
  // Offers the opposite of the current state: with 3 unread it reads "Mark as Read" and sends
  // "read", with 0 it sends "unread". The short label serves the menu, while `name` includes the
  // bot so that the buttons of different rows can be told apart.
  const mark = {
    label: isUnread ? t('Mark as Read') : t('Mark as Unread'),
    name: isUnread
      ? t('Mark as Read {{v0}}', { v0: bot.name })
      : t('Mark as Unread {{v0}}', { v0: bot.name }),
    icon: <ChatReadIcon read={isUnread} />,
    disabled: isLocked,
    onSelect: () => onChange(isUnread ? 'read' : 'unread'),
  }
  const pin = {
    label: bot.pinned ? t('Unpin') : t('Pin'),
    name: bot.pinned ? t('Unpin {{v0}}', { v0: bot.name }) : t('Pin {{v0}}', { v0: bot.name }),
    icon: bot.pinned ? <PinOff size={22} aria-hidden /> : <Pin size={22} aria-hidden />,
    disabled: isLocked,
    // One kind for both directions; whether it pins or unpins has to come from the bot that
    // `change` passes along.
    onSelect: () => onChange('pin'),
  }
  // The same two actions serve the swipe and the menu, so their lock and wording can't drift
  // apart. The delete handler finishes at once, as it merely opens the question.
  return (
    <SwipeReference
      deleteLabel={t('Delete {{v0}}', { v0: bot.name })}
      menuLabel={t('Options for {{v0}}', { v0: bot.name })}
      leadingAction={mark}
      trailingAction={pin}
      menuActions={[pin, mark]}
      preview={<BotChatPreview bot={bot} />}
      onDelete={async () => onDelete()}
    >
      <div className="team-entry">
        <Avatar bot={bot} large />
        <button
          ref={wasOpen ? takeLostFocus : undefined}
          type="button"
          aria-label={bot.name}
          aria-describedby={lineId}
          onClick={onSelect}
        >
          {bot.name}
        </button>
        <span className="about">
          {bot.pinned && <Pin size={13} fill="currentColor" role="img" aria-label={t('Pinned')} />}
          {bot.updated_at && <time dateTime={bot.updated_at}>{activityTime(new Date(bot.updated_at))}</time>}
        </span>
        <span className="line" id={lineId}>
          {conversationLine(bot, draft)}
        </span>
        {isUnread && <UnreadDot />}
      </div>
    </SwipeReference>
  )
}

/** Today's activity by the clock, older by the calendar. */
function activityTime(date: Date) {
  // Goes by calendar day, not by hours passed: at 00:10, activity from 23:50 shows a date. The
  // app's own locale is used for both forms.
  return isSameDay(date, new Date())
    ? date.toLocaleTimeString(getLocale(), { hour: '2-digit', minute: '2-digit' })
    : date.toLocaleDateString(getLocale(), { month: 'short', day: 'numeric' })
}
