/*
 * Gathers bots, drafts and the last opened bot through store hooks, so the list follows changes in
 * each, and hands errors, edits and choices back to `app()` and `conversations()`.
 */
import { app, useApp } from '#renderer/app/app.ts'
import { MobileTeam } from '#renderer/conversations/bots/mobile-team.tsx'
import { conversations, useConversations } from '#renderer/conversations/conversations.ts'
import { useActivityBots } from '#renderer/data/bot-activity.ts'
import { useBots } from '#renderer/data/bots.ts'

/** The phone's list of bots. */
export function TeamScreen() {
  // `isLoaded` tells a list that is still to come from one that is empty.
  const { list, isLoaded } = useBots((state) => state)
  const bots = useActivityBots(list)
  const lastOpen = useApp(({ selected }) => selected)
  const drafts = useConversations((state) => state.drafts)
  return (
    <MobileTeam
      loading={!isLoaded}
      bots={bots}
      drafts={drafts}
      lastOpen={lastOpen}
      onError={app().fail}
      onChange={app().bots.change}
      onSelect={conversations().openMobileChat}
    />
  )
}
