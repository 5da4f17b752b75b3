import { Lock } from 'lucide-react'
import { useEffect, useEffectEvent, useLayoutEffect, useMemo, useRef } from 'react'
import { useStore } from 'zustand'
import type { Bot } from '#common/records/bot.ts'
import type { ExchangeMessage, ExchangePage } from '#common/records/exchange-message.ts'
import type { Reference } from '#common/records/references.ts'
import { requestPath } from '#common/request-path.ts'
import { account } from '#renderer/data/account.ts'
import { watchUpdates } from '#renderer/data/events.ts'
import { t, useLocale } from '#renderer/data/texts.ts'
import { StatusLine } from '#renderer/kit/status-line.tsx'
import { isSameDay, messageDate } from '../message-date.ts'
import { ExchangeEntry, senderLabel } from './exchange-entry.tsx'
import { createExchangeHistory } from './exchange-history.ts'
import './bot-exchange.css'

type BotExchangeProps = {
  bots: readonly Bot[]
  /** The bot whose conversation is open. */
  botId: string
  /** With `session_id` only what one of its subagent sessions took part in. */
  peer: { id: string; name: string; color: string; session_id?: string }
  onOpen: (reference: Reference) => void
  onClose: () => void
  mobile?: boolean
}

const bottomReach = 90

/** What the open bot and another one wrote to each other, to be read only. */
export function BotExchange({ bots, botId, peer, onOpen, onClose, mobile = false }: BotExchangeProps) {
  useLocale()
  const history = useMemo(
    () => openHistory(botId, peer.id, peer.session_id),
    [botId, peer.id, peer.session_id],
  )
  const { messages, olderCursor, error, isLoadingOlder } = useStore(history.store)
  const scroller = useRef<HTMLDivElement>(null)
  const isAtBottom = useRef(true)
  const heldPlace = useRef<{ height: number; top: number } | null>(null)

  useEffect(() => {
    isAtBottom.current = true
    const stop = watchUpdates(
      history.refresh,
      (event) => event.event_type === 'exchanges' && [event.bot_id, event.peer_bot_id].includes(botId),
    )
    void history.refresh()
    return stop
  }, [history, botId])

  // biome-ignore lint/correctness/useExhaustiveDependencies: it is the new messages that would move the view.
  useLayoutEffect(() => {
    const view = scroller.current
    if (!view) return
    const held = heldPlace.current
    heldPlace.current = null
    if (held) view.scrollTop = held.top + view.scrollHeight - held.height
    else if (isAtBottom.current) view.scrollTop = view.scrollHeight
  }, [messages])

  const leaveByKey = useEffectEvent((event: KeyboardEvent) => {
    if (event.key !== 'Escape' || event.defaultPrevented) return
    // One key takes back one thing: what the window's own shortcuts would close stays open.
    event.preventDefault()
    onClose()
  })
  useEffect(() => {
    const listener = (event: KeyboardEvent) => leaveByKey(event)
    // Before the window's listeners, after those of whatever is open above the exchange.
    document.addEventListener('keydown', listener)
    return () => document.removeEventListener('keydown', listener)
  }, [])

  // What opened the exchange has gone with the conversation; the keyboard goes on by scrolling.
  useEffect(() => scroller.current?.focus({ preventScroll: true }), [])

  function watchPlace() {
    const view = scroller.current
    if (view) isAtBottom.current = view.scrollHeight - view.scrollTop - view.clientHeight < bottomReach
  }

  function holdPlace() {
    const view = scroller.current
    if (!view) return
    isAtBottom.current = false
    heldPlace.current = { height: view.scrollHeight, top: view.scrollTop }
  }

  return (
    <section className="bot-exchange" aria-label={t('Bot exchange transcript')}>
      {error && (
        <StatusLine
          tone="danger"
          // Where messages are shown, "Earlier messages" or the next news tries again.
          action={messages.length ? undefined : t('Try again')}
          onAction={() => void history.refresh()}
        >
          {error}
        </StatusLine>
      )}
      {/* biome-ignore lint/a11y/noNoninteractiveTabindex: the keyboard scrolls it. */}
      <div ref={scroller} className="messages" tabIndex={0} onScroll={watchPlace}>
        <div>
          {olderCursor && (
            <button
              type="button"
              className="button quiet small"
              disabled={isLoadingOlder}
              onClick={() => void history.loadOlder(holdPlace)}
            >
              {t('Earlier messages')}
            </button>
          )}
          {!messages.length && !error && <p className="waiting">{t('Waiting for the exchange…')}</p>}
          {messages.map((message, index) => {
            const startsDay = !isFromSameDay(messages[index - 1], message)
            return (
              <div key={message.id}>
                {startsDay && <p className="day">{messageDate(message.created_at)}</p>}
                <ExchangeEntry
                  message={message}
                  isJoined={isContinuation(messages[index - 1], message)}
                  isFollowed={isContinuation(message, messages[index + 1])}
                  bots={bots}
                  onOpen={onOpen}
                />
              </div>
            )
          })}
        </div>
      </div>
      <section className="read-only" aria-label={t('Read-only bot conversation')}>
        <Lock size={13} aria-hidden />
        {t('Read-only')}
        {!mobile && (
          <button type="button" className="button small" onClick={onClose}>
            {t('Close Chat')}
          </button>
        )}
      </section>
    </section>
  )
}

function openHistory(botId: string, peerId: string, session?: string) {
  const path = requestPath('bots', botId, 'exchanges', peerId)
  return createExchangeHistory((before) => {
    const query = new URLSearchParams({ ...(before && { before }), ...(session && { session_id: session }) })
    return account().api<ExchangePage>(query.size ? `${path}?${query}` : path)
  })
}

function isFromSameDay(a: ExchangeMessage | undefined, b: ExchangeMessage | undefined) {
  return a !== undefined && b !== undefined && isSameDay(new Date(a.created_at), new Date(b.created_at))
}

/** Whether the same bot, or the same subagent of it, goes on. */
function isContinuation(a: ExchangeMessage | undefined, b: ExchangeMessage | undefined) {
  if (!a || !b || !isFromSameDay(a, b)) return false
  return a.from_bot === b.from_bot && senderLabel(a) === senderLabel(b)
}
