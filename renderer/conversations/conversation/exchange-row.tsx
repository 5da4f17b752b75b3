import type { ChatMessage } from '#common/records/chat-message.ts'
import { app } from '#renderer/app/app.ts'
import { useActivityBots } from '#renderer/data/bot-activity.ts'
import { selectBots, useBots } from '#renderer/data/bots.ts'
import { t, useLocale } from '#renderer/data/texts.ts'
import { Avatar } from '#renderer/kit/avatar.tsx'

const unknownColor = '#9a6bff'

/** Says that the bot has exchanged messages with others, and opens what they said. */
export function ExchangeRow({ exchanges }: { exchanges: readonly ChatMessage[] }) {
  useLocale()
  const bots = useActivityBots(useBots(selectBots))
  const latest = new Map(exchanges.map((exchange) => [exchange.data.peer_bot ?? '', exchange]))
  const direction = exchanges[0]?.data.direction === 'sent' ? t('Messaged') : t('Message from')
  return (
    <div className="exchange-marker">
      <span>{exchanges.length > 1 ? t('{{v0}} messages with', { v0: exchanges.length }) : direction}</span>
      {[...latest].map(([id, { data }]) => {
        const peer = bots.find((bot) => bot.id === id)
        const name = data.peer_name || peer?.name || t('Bot')
        return (
          <button
            key={id}
            type="button"
            aria-label={t('Open exchange with {{v0}}', { v0: name })}
            disabled={!peer}
            onClick={() => peer && app().open({ exchangePeer: { id, name, color: peer.color } })}
          >
            <Avatar bot={peer ?? { name, color: unknownColor }} />
            {name}
          </button>
        )
      })}
    </div>
  )
}
