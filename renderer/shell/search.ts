import type { Attachment } from '#common/records/attachment.ts'
import type { AppContext } from '#renderer/app/context.ts'
import type { createNavigation } from '#renderer/app/navigation.ts'
import { attachmentFrom } from '#renderer/conversations/attachments/attachment.ts'
import { t } from '#renderer/data/texts.ts'

type Navigation = Pick<ReturnType<typeof createNavigation>, 'openBot' | 'openMeeting' | 'openSection'>

type Hit = {
  kind: string
  id: string
  bot_id?: string | null
  meeting_id?: string | null
  attachment?: Attachment | null
}

/** Where a row of the search leads. */
export function createSearch({ services, get, set }: AppContext, navigation: Navigation) {
  function openHit({ kind, id, bot_id, meeting_id, attachment }: Hit) {
    if (kind === 'file' && attachment) {
      const bot = get().storedBots.find((one) => one.id === bot_id)
      if (!bot) return services.showError(t('The bot for this file is no longer available.'))
      navigation.openBot(bot.id)
      set({ exchangePeer: null, pane: false, searchFile: attachmentFrom(attachment) })
    } else if (kind === 'conversation' && bot_id) {
      navigation.openBot(bot_id, { bot: bot_id, id })
    } else if (meeting_id) {
      const tab = kind === 'transcript' ? 'transcript' : 'notes'
      navigation.openMeeting(meeting_id, { tab, query: get().search })
    } else {
      set({ modal: null })
    }
  }

  function openDestination(id: 'meetings' | 'action-items' | 'settings' | 'plugins') {
    if (id === 'settings' || id === 'plugins') set({ modal: id })
    else navigation.openSection(id)
  }

  return { openHit, openDestination }
}
