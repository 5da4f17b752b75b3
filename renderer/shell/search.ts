/*
 * Turns a chosen search row into navigation. A hit is sorted by the ids it carries as well as by
 * its kind, so one that lacks what its kind needs falls through to a later branch. Both functions
 * fetch the app's state when they are called.
 */
import { app } from '#renderer/app/app.ts'
import { meetingTarget, openedSection } from '#renderer/app/place.ts'
import { attachmentFrom } from '#renderer/conversations/attachments/attachment.ts'
import { conversations } from '#renderer/conversations/conversations.ts'
import { t } from '#renderer/data/texts.ts'
import type { Destination, SearchHit } from './search/search-rows.ts'

/** Goes where a row of the search leads. */
export function openHit({ kind, id, bot_id, meeting_id, attachment }: SearchHit) {
  const { bots, get, go, set, showError } = app()
  if (kind === 'file' && attachment) {
    // The list may no longer have the file's bot; then an error is shown and nothing is navigated.
    const bot = bots.find(bot_id)
    if (!bot) return showError(t('The bot for this file is no longer available.'))
    go({ section: 'bots', selected: bot.id, pane: false, searchFile: attachmentFrom(attachment) })
  } else if (kind === 'conversation' && bot_id) {
    go({ section: 'bots', selected: bot_id, messageTarget: { bot: bot_id, id } })
    conversations().goOnWriting()
  } else if (meeting_id) {
    // An action that has a meeting lands here too and opens the notes.
    const tab = kind === 'transcript' ? 'transcript' : 'notes'
    go({ section: 'meetings', meetingTarget: meetingTarget(meeting_id, { tab, query: get().search }) })
  } else if (kind === 'action') {
    // Written by hand, it has no meeting to be shown in.
    go({ section: 'action-items', meetingTarget: meetingTarget('', { actionId: id }) })
  } else {
    // Nothing to open, so only the modal closes.
    set({ modal: null })
  }
}

export function openDestination(id: Destination) {
  const { go, set } = app()
  // These two are modals and not sections: they take the place of the open modal, without
  // navigation.
  if (id === 'settings' || id === 'plugins') return set({ modal: id })
  go(openedSection(id))
  conversations().goOnWriting()
}
