/*
 * Joins the `NewChat` view to the stores: bots come in through a hook, and each edit goes out to
 * the draft kept under `new`, which therefore outlives the screen.
 */
import type { Bot } from '#common/records/bot.ts'
import { app } from '#renderer/app/app.ts'
import { NewChat } from '#renderer/conversations/bots/new-chat.tsx'
import { conversations } from '#renderer/conversations/conversations.ts'
import { selectBots, useBots } from '#renderer/data/bots.ts'
import { Avatar } from '#renderer/kit/avatar.tsx'

/** Finds or makes the bot that the user wants to write to. */
export function NewChatScreen() {
  const bots = useBots(selectBots)
  // Read without a hook: a changed draft doesn't by itself render this screen again, and `begun`
  // holds what was there at the last render.
  const { createBot, focusComposer, get, setDraft, startChat } = conversations()
  return (
    <NewChat
      bots={bots}
      avatar={(bot: Bot) => <Avatar bot={bot} />}
      onClose={() => {
        app().set({ modal: null })
        focusComposer()
      }}
      onCreate={(id: string, name: string) => createBot({ id, name })}
      onSelect={startChat}
      begun={get().drafts.new}
      onWrite={(text) => setDraft('new', text)}
    />
  )
}
