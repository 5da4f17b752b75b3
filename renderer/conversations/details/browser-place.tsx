import { useEffect, useMemo } from 'react'
import type { Bot } from '#common/records/bot.ts'
import { app, useApp } from '#renderer/app/app.ts'
import { dismissBrowser } from '#renderer/data/cloud-computer.ts'
import { Browser } from '#renderer/tools/browser/browser.tsx'
import { finishBrowserHandoff } from '#renderer/tools/finish-browser-handoff.ts'
import { useConversation } from '../conversation/conversation-data.tsx'

type BrowserPlaceProps = {
  bot: Bot
  /** Whether its window is open; a browser that covers this one needs no word. */
  onOpenChange: (isOpen: boolean) => void
}

/** The selected bot's browser, which knows what the bot asks for in the conversation. */
export function BrowserPlace({ bot, onOpenChange }: BrowserPlaceProps) {
  const request = useApp(({ browserRequest }) => browserRequest)
  const modal = useApp(({ modal }) => modal)
  // One that is still connecting would cover what the user has turned to, and get what they type there.
  useEffect(() => {
    if (modal) dismissBrowser()
  }, [modal])
  const { history, messages } = useConversation()
  const handoffs = useMemo(() => messages.filter(({ kind }) => kind === 'browser_handoff'), [messages])
  return (
    <Browser
      bot={bot}
      handoffs={handoffs}
      request={request?.botId === bot.id ? request : undefined}
      onRequestConsumed={() => app().set({ browserRequest: null })}
      onOpenChange={onOpenChange}
      onFinish={async (handoff, answer) =>
        history.updateMessage(await finishBrowserHandoff(bot.id, handoff, answer))
      }
    />
  )
}
