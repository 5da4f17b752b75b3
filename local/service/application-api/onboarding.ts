import { type Context, Hono } from 'hono'
import type { RecordingPreferences } from '#common/records/recording-preferences.ts'
import type { ServiceContext } from '../context.ts'
import { isNewUser, provision } from '../provisioning.ts'
import type { Account } from '../world.ts'
import { recordingPreferences } from './account.ts'
import { eventsOf } from './meeting-records.ts'
import { documentOf, readBody, refuse, type SignedIn } from './requests.ts'

type Onboarding = {
  /** Accounts from before there was an onboarding don't have it. */
  completed?: boolean
  step: string
  recording_method?: 'invite' | 'desktop'
  auto_record: boolean
  calendar_skipped: boolean
  permissions_skipped: boolean
}

const steps = ['capture', 'automatic', 'permissions', 'calendar']
const answers = { auto_record: true, calendar_skipped: false, permissions_skipped: false }

const onboardingOf = (account: Account) =>
  documentOf<Onboarding>(account, '/meeting-onboarding', () =>
    isNewUser(account)
      ? { completed: false, step: 'capture', ...answers }
      : { step: 'complete', recording_method: 'invite', ...answers },
  )

/** A new user's first steps: how their meetings are recorded, and the workspace that is set up meanwhile. */
export function onboarding(context: ServiceContext) {
  const { world } = context
  const routes = new Hono<SignedIn>()

  async function save(request: Context<SignedIn>, isLast: boolean) {
    const { account } = request.var
    const { step, recording_method, ...given } = await readBody(request)
    if (isLast ? step !== 'complete' : !steps.includes(String(step))) refuse(422, 'step is not valid.')
    if (recording_method !== 'invite' && recording_method !== 'desktop')
      refuse(422, 'recording_method is not valid.')
    for (const [name, value] of Object.entries(given))
      if (!(name in answers) || typeof value !== 'boolean') refuse(422, `${name} is not valid.`)
    const record = onboardingOf(account)
    // A page that was left open elsewhere doesn't begin it anew.
    if (record.completed) return request.json(record)
    Object.assign(record, given, { step, recording_method })
    if (isLast) {
      record.completed = true
      record.step = 'complete'
      applyChoice(account, record)
    }
    world.announce(account.user.id, { type: 'onboarding', entity: account.user.id })
    return request.json(record)
  }

  /** From here on meetings are recorded as the user has chosen. */
  function applyChoice(account: Account, { recording_method = 'invite', auto_record }: Onboarding) {
    const chosen: RecordingPreferences = {
      ...recordingPreferences,
      recording_method,
      auto_record,
      auto_record_calendar: auto_record,
      auto_detect_meetings: auto_record,
    }
    account.documents.set('/recording-preferences', chosen)
    const mode = recording_method === 'invite' ? 'bot' : 'desktop'
    for (const event of eventsOf(account)) {
      event.captureMode = auto_record && event.meetingUrl ? mode : 'disabled'
      event.joinEnabled = event.captureMode === 'bot'
    }
    for (const type of ['recording-preferences', 'calendar'] as const)
      world.announce(account.user.id, { type, entity: account.user.id })
  }

  routes.get('/meeting-onboarding', (request) => request.json(onboardingOf(request.var.account)))
  routes.patch('/meeting-onboarding', (request) => save(request, false))
  routes.post('/meeting-onboarding', (request) => save(request, true))

  routes.get('/account/provisioning', (request) => request.json(provision(context, request.var.account)))
  routes.post('/account/initialize', (request) => request.json(provision(context, request.var.account)))
  routes.post('/account/provisioning/retry', (request) => {
    provision(context, request.var.account, { retries: true })
    return request.json({})
  })

  return routes
}
