/*
 * Fills the given account in place with people, meetings, bots and their messages, connected apps,
 * jobs and an exchange between two bots. All dates are derived from one days object, made from the
 * moment of the call. The order matters, as later steps need what earlier ones made: meetings need
 * the people, scenes need the team and the meetings, and jobs and the trigger need the id of the
 * mail connection. People and bots are appended, so the function is meant for an account that has
 * not been through it before.
 */
import { randomUUID } from 'node:crypto'
import { plainTextPreview } from '#common/message-text/plain-text-preview.ts'
import type { ConnectedAccount, TriggerRoute } from '#common/records/connected-apps.ts'
import type { ExchangeMessage } from '#common/records/exchange-message.ts'
import { recordingPreferences } from './application-api/account.ts'
import { peopleOf } from './application-api/meeting-records.ts'
import { exchangePath } from './application-api/messages.ts'
import { exchangeLines, makeScenes } from './lively-account/conversations.ts'
import { createDays, iso } from './lively-account/days.ts'
import { makeActionItems, makeMeetings } from './lively-account/meetings.ts'
import { makePeople } from './lively-account/people.ts'
import { readLaunchRecording } from './lively-account/recording.ts'
import { playScenes } from './lively-account/script.ts'
import { makeJobs, makeTeam } from './lively-account/team.ts'
import { mediaOf } from './recording-media.ts'
import type { Account } from './world.ts'

/** Fills a new account with what a person would have after a few busy weeks. */
export function furnishLivelyAccount(account: Account) {
  const days = createDays(Date.now())
  // Only a missing name is filled in; one that the user already has stays.
  account.user.user_metadata.display_name ??= nameFromEmail(account.user.email)
  const people = makePeople()
  const everyone = peopleOf(account)
  // The owner has to be the first in the directory and is read before the others join. With an
  // empty list, somebody else would otherwise pass for the owner.
  const [self] = everyone
  if (!self) throw new Error('The people directory lacks its owner.')
  everyone.push(...Object.values(people))

  const meetings = makeMeetings(days, people, self)
  account.documents.set('/meetings', Object.values(meetings))
  mediaOf(account).set(meetings.launch.id, readLaunchRecording())
  account.documents.set('/action-items', makeActionItems(days, people, self, meetings))

  account.documents.set('/recording-preferences', { ...recordingPreferences, recording_method: 'desktop' })

  const team = makeTeam(days)
  account.bots.push(...Object.values(team))
  for (const [bot, scenes] of makeScenes(days, team, meetings)) {
    // Histories must be in order of time: composeMessage takes the last message for the newest,
    // and saveMessage looks for the first later one to insert before.
    const messages = playScenes(account, bot.id, scenes).sort((one, other) =>
      one.created_at.localeCompare(other.created_at),
    )
    account.messages.set(bot.id, messages)
    // A message with neither text nor a name is passed over, so it can't leave the preview empty.
    // The time of the bot comes from the same message, or from its creation if there is none.
    const last = messages.findLast(({ content, data }) => content || data.name)
    bot.preview = plainTextPreview(last?.content || last?.data.name || '')
    bot.updated_at = last?.created_at ?? bot.created_at
  }
  Object.assign(team.nora, { unread: 2 })
  Object.assign(team.felix, { unread: 3 })
  Object.assign(team.scout, { unread: 1 })

  const connect = (service_slug: string, status = 'ACTIVE'): ConnectedAccount => ({
    id: randomUUID(),
    status,
    service_slug,
    user_info: { email: account.user.email },
  })
  // These two get names of their own because the mail connection's id is needed again, for the
  // jobs and the trigger.
  const [mail, calendar] = [connect('gmail'), connect('googlecalendar')]
  account.documents.set('/accounts', [mail, calendar, connect('notion'), connect('outlook', 'EXPIRED')])
  for (const [bot, jobs] of makeJobs(team, { id: mail.id, email: account.user.email }))
    account.jobs.set(bot.id, jobs)
  const trigger: TriggerRoute = {
    service: 'gmail',
    connected_account_id: mail.id,
    enabled: true,
    recipients: [{ bot_id: team.felix.id }],
    status: 'active',
  }
  account.documents.set('/triggers', [trigger])

  // The index sets the lines a minute apart, which keeps their order: the third is from 11:12.
  const exchange = exchangeLines(team).map(
    ([sender, content], index): ExchangeMessage => ({
      id: randomUUID(),
      created_at: iso(days.on(-1, '11:10') + index * 60_000),
      from_bot: sender.id,
      sender_name: sender.name,
      sender_color: sender.color,
      session_kind: 'main',
      content,
    }),
  )
  account.documents.set(exchangePath(team.nora.id, team.scout.id), exchange)
  account.documents.set(`/bots/${team.tandelo.id}/memory`, {
    own: '- Prefers one clear recommendation over three options\n- No meetings before 9:00\n- Coffee, never tea',
    global: '- Larkspur helps independent bookshops\n- The team: Maya, Tom, Priya, Jonas and Sam',
  })
}

/** "anna.berg@…" is Anna Berg. */
function nameFromEmail(email: string) {
  // Whatever isn't a letter separates words, digits included: "tom_w2" becomes "Tom W". If no
  // letters stand before the @, the whole address serves as the name.
  const words = (email.split('@')[0] ?? '').split(/[^\p{L}]+/u).filter(Boolean)
  return words.map((word) => word.slice(0, 1).toUpperCase() + word.slice(1)).join(' ') || email
}
