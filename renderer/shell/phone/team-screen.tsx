import { useApp } from '#renderer/app/use-app.ts'
import { MobileTeam } from '#renderer/conversations/roster/mobile-team.tsx'
import { useActivityBots } from '#renderer/data/bot-activity.ts'
import { app } from '#renderer/shell/app.ts'

/** The phone's list of bots. */
export function TeamScreen() {
  const { botsLoaded, drafts, storedBots } = useApp((state) => state)
  const bots = useActivityBots(storedBots)
  return (
    <MobileTeam
      loading={!botsLoaded}
      bots={bots}
      drafts={drafts}
      onError={app.fail}
      onChange={app.botList.changeBot}
      onSelect={app.navigation.openMobileChat}
    />
  )
}
