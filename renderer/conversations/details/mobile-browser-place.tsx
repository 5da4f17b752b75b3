/*
 * Shows the selected bot's browser while `mobileBrowser` is set in the app state. The flag and the
 * selection come from the app's state, the bot from the bots' data, and the handoffs from the
 * conversation that is open. An answer first finishes the handoff, and what comes back from that
 * goes into the conversation's history.
 */
import { useMemo } from 'react'
import { app, useApp } from '#renderer/app/app.ts'
import { selectBots, useBots } from '#renderer/data/bots.ts'
import { codeOnDemand, OnDemand } from '#renderer/kit/on-demand.tsx'
import { WayOut } from '#renderer/kit/way-out.tsx'
import { finishBrowserHandoff } from '#renderer/tools/finish-browser-handoff.ts'
import { useConversation } from '../conversation/conversation-data.tsx'

const mobileBrowser = codeOnDemand(() => import('#renderer/tools/phone-browser/mobile-browser.tsx'))

/** The selected bot's browser on the phone. Once open, it stays until it is closed, also when the phone is turned. */
export function MobileBrowserPlace() {
  const isOpen = useApp(({ mobileBrowser }) => mobileBrowser)
  const selected = useApp(({ selected }) => selected)
  const bot = useBots(selectBots).find(({ id }) => id === selected)
  const { history, messages } = useConversation()
  // Kept between renders, so that the list stays the same object until the messages change.
  const handoffs = useMemo(() => messages.filter(({ kind }) => kind === 'browser_handoff'), [messages])
  const close = () => app().set({ mobileBrowser: false })
  // It stands below all hooks, which have to run in the same order on every render.
  if (!isOpen || !bot) return null
  return (
    <OnDemand code={mobileBrowser} wayOut={<WayOut onClose={close} />}>
      {({ MobileBrowser }) => (
        <MobileBrowser
          key={bot.id}
          bot={bot}
          handoffs={handoffs}
          onAnswer={async (handoff) =>
            history.updateMessage(await finishBrowserHandoff(bot.id, handoff, 'done'))
          }
          onFinish={() => history.refresh().catch(() => {})}
          onClose={close}
        />
      )}
    </OnDemand>
  )
}
