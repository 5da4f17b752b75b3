/*
 * Draws a single transcript line for a group of messages between bots: translated words, with one
 * button for each bot on the other side. The words come from the whole group, while the names and
 * the targets of the buttons come from the messages themselves, backed by the list of known bots.
 */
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
  // A later message replaces an earlier one under the same key, so each peer gets one button, in
  // the order of first appearance. Messages without a peer share the empty key.
  const latest = new Map(exchanges.map((exchange) => [exchange.data.peer_bot ?? '', exchange]))
  const [before, after] = lineAround(exchanges)
  return (
    <div className="exchange-marker">
      {before && <span>{before}</span>}
      {[...latest].map(([id, { data }]) => {
        const peer = bots.find((bot) => bot.id === id)
        // The name stored with the message goes first, so a bot that is no longer in the list
        // still has one; its button is then disabled.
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
      {after && <span>{after}</span>}
    </div>
  )
}

/** What stands before and after the bots' buttons, which take the place of their names. */
function lineAround(exchanges: readonly ChatMessage[]) {
  // A line break stands in for the names so that the translated sentence can be cut there,
  // wherever a language puts them.
  const bots = '\n'
  const count = exchanges.length
  // The direction matters for a single message alone; two or more are counted instead.
  const isSent = exchanges[0]?.data.direction === 'sent'
  const line =
    count > 1
      ? t('{{v0}} messages with {{v1}}', { v0: count, v1: bots })
      : isSent
        ? t('Messaged {{v0}}', { v0: bots })
        : t('Message from {{v0}}', { v0: bots })
  // "Messaged \n" becomes "Messaged" and an empty part, which gets no span.
  return line.split(bots).map((part) => part.trim())
}
