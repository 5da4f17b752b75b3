/*
 * Serves what belongs to the account as a whole: its settings, its recording preferences and its
 * deletion. The two records share one pair of routes, built from a table whose initial values
 * serve both as defaults and as the pattern that changes are checked against. A change is checked,
 * merged into the stored record and then announced to the user.
 */
import { Hono } from 'hono'
import type { ThreadEventType } from '#common/records/thread-event.ts'
import { deleteAccount, isBeingDeleted } from '../account-deletion.ts'
import type { ServiceContext } from '../context.ts'
import type { Account } from '../world.ts'
import { documentOf, readBody, refuse, type SignedIn } from './requests.ts'

type Document = Record<string, unknown>

export const recordingPreferences = {
  recording_method: 'invite',
  auto_record: true,
  auto_record_calendar: true,
  auto_detect_meetings: true,
  save_recordings: true,
}

/** Records that are read whole and changed field by field, with what a new account starts from. */
const records: { path: string; type: ThreadEventType; initial: Document }[] = [
  {
    path: '/settings',
    type: 'settings',
    initial: {
      theme: 'system',
      app_language: 'system',
      language: 'English',
      language_mode: 'system',
      timezone: 'UTC',
      timezone_mode: 'system',
      disabled_tools: [],
    },
  },
  {
    path: '/recording-preferences',
    type: 'recording-preferences',
    initial: recordingPreferences,
  },
]

export function account(context: ServiceContext) {
  const { world } = context
  const routes = new Hono<SignedIn>()

  for (const { path, type, initial } of records) {
    // Each account needs a copy of its own. PATCH writes into the object that this returns, so
    // without the clone one user's change would alter the defaults of all others.
    const read = (account: Account) => documentOf<Document>(account, path, () => structuredClone(initial))
    routes.get(path, (request) => request.json(read(request.var.account)))
    routes.patch(path, async (request) => {
      const { account } = request.var
      const changes = await readBody(request)
      // Checks every field before the first is written, so one bad value leaves the whole record
      // as it was.
      for (const [name, value] of Object.entries(changes)) {
        const known = initial[name]
        // typeof calls arrays and null both "object", hence the separate test: null for
        // disabled_tools is refused. Likewise "yes" for auto_record is a string where a boolean is
        // known, which gives a 422.
        const isSame = Array.isArray(known) ? Array.isArray(value) : typeof value === typeof known
        if (known === undefined || !isSame) refuse(422, `${name} is not valid.`)
      }
      const record = Object.assign(read(account), changes)
      world.announce(account.user.id, { type, entity: account.user.id })
      return request.json(record)
    })
  }

  routes.get('/account/deletion', (request) => request.json({ pending: isBeingDeleted(request.var.account) }))
  // Answers at once, while the account itself goes only when the timer in deleteAccount fires.
  // Until then a second request changes nothing and gets the same answer.
  routes.delete('/account', (request) => {
    deleteAccount(context, request.var.account)
    return request.json({})
  })

  routes.get('/meeting-notifications', (request) =>
    request.json(documentOf(request.var.account, '/meeting-notifications', () => [])),
  )

  // Questions about all of the user's data have no bot of their own here.
  routes.get('/insights/status', (request) => request.json({ bot_id: null, unread: 0, busy: false }))
  routes.post('/insights', () => refuse(404, 'Insights are not available for this account.'))

  return routes
}
