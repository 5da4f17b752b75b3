import type { Bot } from '#common/records/bot.ts'
import { useApp } from '#renderer/app/use-app.ts'
import { NewChat } from '#renderer/conversations/roster/new-chat.tsx'
import { Avatar } from '#renderer/kit/avatar.tsx'
import { app } from '#renderer/shell/app.ts'

/** Finds or makes the bot that the user wants to write to. */
export function NewChatScreen() {
  const bots = useApp(({ storedBots }) => storedBots)
  return (
    <NewChat
      bots={bots}
      avatar={(bot: Bot) => <Avatar bot={bot} />}
      onClose={() => {
        app.set({ modal: null })
        app.services.focusComposer()
      }}
      onCreate={(id: string, name: string) => app.roster.createBot({ id, name })}
      onSelect={app.roster.startChat}
    />
  )
}
