/*
 * Renders the sidebar's bots and carries out what their context menu offers. The caller owns the
 * bots: pin, mark and rename report accepted fields through onChange, and the list changes when
 * new props arrive. Deletion is the exception, as the bot is hidden at once through the removed
 * set and shown again on failure. Menu and dialog are separate states, each holding the bot it was
 * opened for, and both dialogs share one operation.
 */
import { Plus } from 'lucide-react'
import {
  type KeyboardEvent,
  type MouseEvent,
  type PointerEvent,
  type ReactNode,
  useEffect,
  useEffectEvent,
  useLayoutEffect,
  useRef,
  useState,
} from 'react'
import { toast } from 'sonner'
import type { Bot } from '#common/records/bot.ts'
import { requestPath } from '#common/request-path.ts'
import { useApp } from '#renderer/app/app.ts'
import { useApi } from '#renderer/data/account.ts'
import { shortcutModifier } from '#renderer/data/platform.ts'
import { t, useLocale } from '#renderer/data/texts.ts'
import { type MenuAnchor, menuAnchor } from '#renderer/kit/context-menu.tsx'
import { IconButton } from '#renderer/kit/icon-button.tsx'
import { LoadingSpinner } from '#renderer/kit/loading-spinner.tsx'
import { MobileAnimatedList } from '#renderer/kit/mobile-animated-list.tsx'
import { codeOnDemand, OnDemand, useSoon } from '#renderer/kit/on-demand.tsx'
import { openByHold } from '#renderer/kit/open-by-hold.ts'
import { UnreadDot } from '#renderer/kit/unread-dot.tsx'
import { useOperation } from '#renderer/kit/use-operation.ts'
import { WayOut } from '#renderer/kit/way-out.tsx'
import { BotMenu } from './bot-menu.tsx'
import { sidebarGroups } from './bot-order.ts'
import { conversationLine } from './conversation-line.ts'
import { deleteBot } from './delete-bot.ts'
import { RenameBotDialog } from './rename-bot-dialog.tsx'
import './bot-list.css'

/**
 * The confirmation dialog's module is imported separately from the list, which renders it through
 * OnDemand.
 */
const deletion = codeOnDemand(() => import('./delete-bot-dialog.tsx'))

type BotListProps = {
  /** In the order they are shown, pinned or not. */
  bots: readonly Bot[]
  loading?: boolean
  /** The bot whose conversation is open. */
  selected: string | null
  /** What the user has written to each bot and not sent. */
  drafts: Readonly<Record<string, string>>
  avatar: (bot: Bot) => ReactNode
  /**
   * Receives null when the open bot is deleted and no other is left to show.
   */
  onSelect: (id: string | null) => void
  /** What the service has accepted; null when the bot is gone. */
  onChange: (id: string, fields: Partial<Bot> | null) => void
  onError: (error: unknown) => void
  onNew: () => void
  /** The user wants to come back to the open conversation, or no longer. */
  onMarkOpen?: (isUnread: boolean) => void
}

/** The user's bots in the sidebar: pinned ones as tiles, the others with a line of their conversation. */
export function BotList({
  bots,
  loading = false,
  selected,
  drafts,
  avatar,
  onSelect,
  onChange,
  onError,
  onNew,
  onMarkOpen,
}: BotListProps) {
  useLocale()
  useSoon(deletion)
  const [menu, setMenu] = useState<{ bot: Bot; anchor: MenuAnchor } | null>(null)
  const [dialog, setDialog] = useState<{ bot: Bot; kind: 'rename' | 'delete' } | null>(null)
  // Ids hidden while their deletion is under way or done. They filter the bots without changing
  // them, so taking an id out again puts the bot back in its old place.
  const [removed, setRemoved] = useState<ReadonlySet<string>>(new Set())
  const operation = useOperation()
  const api = useApi()
  const list = useRef<HTMLElement>(null)
  const { pinned, others } = sidebarGroups(bots, removed)
  // In the order shown, pinned first; remove picks the next conversation from it.
  const visible = [...pinned, ...others]

  // Waits for the service before calling onChange, so a refusal leaves the list untouched. The
  // failure goes to onError and not to the caller, which is why callers can ignore the promise.
  async function change(bot: Bot, request: Promise<Partial<Bot>>) {
    try {
      onChange(bot.id, await request)
    } catch (error) {
      onError(error)
    }
  }

  function mark(bot: Bot, unread: 0 | 1) {
    const request = api(requestPath('bots', bot.id, unread ? 'unread' : 'read'), 'POST')
    // The open conversation is told at once, without waiting for the answer. If the request fails
    // this is set back to false, while change below reports the error from the same request.
    if (bot.id === selected) {
      onMarkOpen?.(unread > 0)
      request.catch(() => onMarkOpen?.(false))
    }
    return change(
      bot,
      request.then(() => ({ unread })),
    )
  }

  function pin(bot: Bot) {
    const pinned = !bot.pinned
    // Its place among the others follows from when it was changed.
    const request = api<Bot>(requestPath('bots', bot.id), 'PATCH', { pinned })
    // The answer is a whole bot, but just its updated_at is passed on, together with the pinned
    // value that was asked for.
    return change(
      bot,
      request.then(({ updated_at }) => ({ pinned, updated_at })),
    )
  }

  // A bot that changes groups gets a new button, and the old one would take the focus with it.
  const focused = useRef<string | null>(null)
  // Has no dependency list, so it runs after every commit, before the paint. Focus on the body
  // while the ref still names a bot means that its button vanished with the focus; an ordinary
  // blur clears the ref.
  useLayoutEffect(() => {
    if (focused.current === null || document.activeElement !== document.body) return
    // Buttons inside inert items are skipped, as they cannot take focus. If the bot is gone
    // altogether, nothing matches and focus stays where it is.
    const buttons = list.current?.querySelectorAll<HTMLElement>('li > button:not([inert] *)')
    const moved = [...(buttons ?? [])].find(({ dataset }) => dataset.bot === focused.current)
    moved?.focus({ preventScroll: true })
  })

  function select(bot: Bot) {
    onSelect(bot.id)
    // Pressing the bot that is already open also marks it as read, which takes back an earlier
    // mark as unread.
    if (bot.id === selected) void mark(bot, 0)
  }

  function openDialog(bot: Bot, kind: 'rename' | 'delete') {
    // The operation outlives a dialog, so an error from the last one would otherwise show in the
    // next.
    operation.clearError()
    setDialog({ bot, kind })
  }

  // The shortcut for a new chat works in a dialog too, and what it opens takes what is typed.
  const isNewChat = useApp(({ modal }) => modal === 'new')
  // Reads the current busy state without making the effect depend on it: the effect runs when a
  // new chat opens, not when an operation ends. A dialog whose operation is running stays.
  const makeRoom = useEffectEvent(() => !operation.busy && setDialog(null))
  useEffect(() => {
    if (isNewChat) makeRoom()
  }, [isNewChat])

  async function remove({ id, name }: Bot) {
    // Uses the updater form here and on failure, so that deletions running side by side keep each
    // other's ids.
    setRemoved((ids) => new Set(ids).add(id))
    setDialog(null)
    // visible dates from the render before the bot was hidden and still contains it, hence the
    // comparison. With Cy, Ann and Bea shown, deleting an open Bea selects Cy.
    if (id === selected) onSelect(visible.find((bot) => bot.id !== id)?.id ?? null)
    try {
      await deleteBot(id, t('Couldn’t confirm deletion. Refresh before trying again.'))
      onChange(id, null)
    } catch (error) {
      // Brings the bot back by removing its id alone. The failure is dealt with here, so the
      // promise still fulfils.
      setRemoved((ids) => new Set([...ids].filter((other) => other !== id)))
      onError(error)
      // The last toast covers the one before: what became of the bot counts more than why.
      toast.error(t('Could not delete {{v0}}. It has been restored.', { v0: name }))
    }
  }

  /** What a tile and a row have in common. */
  const entry = (bot: Bot) => {
    const openMenu = (event: MouseEvent<HTMLElement> | KeyboardEvent<HTMLElement>) => {
      // Serves both contextmenu and keydown. An event that yields no anchor, such as ordinary
      // typing, keeps its default action.
      const anchor = menuAnchor(event)
      if (!anchor) return
      event.preventDefault()
      setMenu({ bot, anchor })
    }
    return {
      type: 'button',
      'aria-current': bot.id === selected || undefined,
      'data-bot': bot.id,
      'data-menu-open': menu?.bot.id === bot.id || undefined,
      onClick: () => select(bot),
      onContextMenu: openMenu,
      onPointerDown: (event: PointerEvent<HTMLElement>) =>
        openByHold(event, (anchor) => setMenu({ bot, anchor })),
      onKeyDown: openMenu,
      onFocus: () => {
        // Remembered for the layout effect above, which finds the bot's new button by its data-bot
        // value.
        focused.current = bot.id
      },
      onBlur: () => {
        focused.current = null
      },
    } as const
  }

  // A tile's aria-label replaces its content for screen readers, so unread activity is repeated as
  // a description. The menu's mark action sends the opposite of the state the bot had when the
  // menu opened: 0 if it was unread, otherwise 1.
  return (
    <section ref={list} className="bot-list">
      <header>
        <h2>{t('Bots')}</h2>
        <IconButton
          className="small"
          title={t('New bot ({{v0}}N)', { v0: shortcutModifier })}
          aria-label={t('New bot')}
          onClick={onNew}
        >
          <Plus aria-hidden />
        </IconButton>
      </header>
      <MobileAnimatedList allSizes as="nav" enabled={!loading} aria-label={t('Bot list')}>
        {loading && (
          <div className="loading">
            <LoadingSpinner label={t('Loading bots')} size={24} />
          </div>
        )}
        {pinned.length > 0 && (
          <MobileAnimatedList allSizes as="ul" className="pinned" aria-label={t('Pinned Bots')}>
            {pinned.map((bot) => (
              <li key={bot.id}>
                <button
                  {...entry(bot)}
                  title={bot.name}
                  aria-label={bot.name}
                  aria-description={bot.unread > 0 ? t('Unread activity') : undefined}
                >
                  <span className="picture">
                    {avatar(bot)}
                    {bot.unread > 0 && <UnreadDot />}
                  </span>
                  <span className="name">{bot.name}</span>
                </button>
              </li>
            ))}
          </MobileAnimatedList>
        )}
        {others.length > 0 && (
          <MobileAnimatedList allSizes as="ul" className="others">
            {others.map((bot) => (
              <li key={bot.id}>
                <button {...entry(bot)}>
                  {avatar(bot)}
                  <span className="name">{bot.name}</span>
                  <span className="line">{conversationLine(bot, drafts[bot.id])}</span>
                  {bot.unread > 0 && <UnreadDot />}
                </button>
              </li>
            ))}
          </MobileAnimatedList>
        )}
        {visible.length === 0 && <p>{t('Your bots will appear here.')}</p>}
      </MobileAnimatedList>
      {menu && (
        <BotMenu
          {...menu}
          onPin={() => void pin(menu.bot)}
          onMark={() => void mark(menu.bot, menu.bot.unread > 0 ? 0 : 1)}
          onRename={() => openDialog(menu.bot, 'rename')}
          onDelete={() => openDialog(menu.bot, 'delete')}
          onClose={() => setMenu(null)}
        />
      )}
      {dialog?.kind === 'rename' && (
        <RenameBotDialog
          bot={dialog.bot}
          operation={operation}
          onRenamed={(name) => onChange(dialog.bot.id, { name })}
          onClose={() => setDialog(null)}
        />
      )}
      {dialog?.kind === 'delete' && (
        <OnDemand code={deletion} wayOut={<WayOut onClose={() => setDialog(null)} />}>
          {({ DeleteBotDialog }) => (
            <DeleteBotDialog
              name={dialog.bot.name}
              onConfirm={() => void operation.run(() => remove(dialog.bot))}
              onClose={() => setDialog(null)}
            />
          )}
        </OnDemand>
      )}
    </section>
  )
}
