import { ChevronDown } from 'lucide-react'
import type { Bot } from '#common/records/bot.ts'
import { app, useApp } from '#renderer/app/app.ts'
import type { ExchangePeer } from '#renderer/app/place.ts'
import { useActivityBots } from '#renderer/data/bot-activity.ts'
import { selectBots, useBots } from '#renderer/data/bots.ts'
import { usePhoneLayout } from '#renderer/data/platform.ts'
import { t, useLocale } from '#renderer/data/texts.ts'
import { Avatar } from '#renderer/kit/avatar.tsx'
import { BrowserBack } from '#renderer/kit/browser-back.tsx'
import { takeLostFocus } from '#renderer/kit/return-focus.ts'
import { conversations } from '../conversations.ts'
import { BotExchange } from '../exchanges/bot-exchange.tsx'
import { Transcript } from '../transcript/transcript.tsx'
import './conversation-pane.css'

/** The selected bot's conversation, or one that it has with another bot. */
export function ConversationPane() {
  useLocale()
  const selected = useApp((state) => state.selected)
  const exchangePeer = useApp((state) => state.exchangePeer)
  const bots = useActivityBots(useBots(selectBots))
  const mobile = usePhoneLayout()
  const bot = bots.find(({ id }) => id === selected)

  return (
    <>
      {exchangePeer && <BrowserBack leave={conversations().closeExchange} />}
      <header className="chat-header">
        {bot && (
          <h1>
            {exchangePeer ? (
              <ExchangePill bot={bot} peer={exchangePeer} bots={bots} />
            ) : (
              <BotPill bot={bot} />
            )}
          </h1>
        )}
      </header>
      {bot && exchangePeer && (
        <BotExchange
          mobile={mobile}
          onOpen={app().openReference}
          bots={bots}
          botId={bot.id}
          peer={exchangePeer}
          onClose={conversations().closeExchange}
        />
      )}
      {bot && !exchangePeer && <Transcript key={bot.id} bot={bot} />}
    </>
  )
}

function BotPill({ bot }: { bot: Bot }) {
  const isOpen = useApp(({ pane }) => pane)
  const mobile = usePhoneLayout()
  return (
    <button
      // In a wide window the composer has the focus.
      ref={mobile ? takeLostFocus : undefined}
      type="button"
      className="bot-pill"
      aria-label={`${bot.name}, ${t('View conversation details')}`}
      aria-expanded={isOpen}
      onClick={() => (mobile ? app().open({ pane: true }) : app().set({ pane: !isOpen }))}
    >
      <Avatar bot={bot} />
      <strong>{bot.name}</strong>
      <ChevronDown aria-hidden />
    </button>
  )
}

function ExchangePill({ bot, peer, bots }: { bot: Bot; peer: ExchangePeer; bots: readonly Bot[] }) {
  return (
    <div
      className="bot-pill"
      role="img"
      aria-label={t('Bot exchange between {{v0}} and {{v1}}', { v0: bot.name, v1: peer.name })}
    >
      <Avatar bot={bot} />
      <strong>{bot.name}</strong>
      <span aria-hidden>⇄</span>
      <Avatar bot={bots.find(({ id }) => id === peer.id) ?? peer} />
      <strong>{peer.name}</strong>
    </div>
  )
}
