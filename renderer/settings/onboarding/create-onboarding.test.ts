/*
 * Plays the onboarding through against a service that lives in memory. `startService` answers the
 * requests and lists the writes, and its `open` creates and loads an onboarding as one device
 * would; a second `open` on the same service stands for a reload. Tests replace single entries of
 * `answers` to lose, refuse or delay an answer, then look at the step, the error and what was
 * sent.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import type { RecordingAccess } from '#bridge/contract.ts'
import { AnswerError } from '#common/answer-error.ts'
import { publishEvent } from '#renderer/data/events/event-bus.ts'
import { startAccount } from '#renderer/workspace.test-support.ts'
import { createOnboarding, type OnboardingOptions } from './create-onboarding.ts'
import { desktopSetupComplete } from './desktop-setup.ts'
import type { MeetingOnboardingState } from './onboarding-state.ts'

// A computer's own progress lies in localStorage under its owner, who is 'ada' throughout. Left
// there, one test's finished setup would reach into the next.
beforeEach(() => localStorage.clear())

/** A device of Ada's. Her service keeps what is sent, and `sent` lists it. */
function startService(stored: MeetingOnboardingState = { completed: false, step: 'capture' }) {
  const { account, answers, requests } = startAccount()
  const preferences = { auto_record: true }
  const sent: [string, object][] = []
  // Merges into the record itself, so that a later GET finds the change. The answer is a copy,
  // which later writes can't alter.
  const keep = (request: string, record: object) => (change: object) => {
    sent.push([request, change])
    return { ...Object.assign(record, change) }
  }
  // Only the POST completes the record. `completed: true` comes after the spread, so nothing in
  // the change can undo it.
  Object.assign(answers, {
    'GET /meeting-onboarding': () => ({ ...stored }),
    'PATCH /meeting-onboarding': keep('PATCH', stored),
    'POST /meeting-onboarding': (change: object) => keep('POST', stored)({ ...change, completed: true }),
    'GET /recording-preferences': () => ({ ...preferences }),
    'PATCH /recording-preferences': keep('preferences', preferences),
    'GET /calendar-accounts': { items: [] },
  })

  async function open(options: Partial<OnboardingOptions> = {}) {
    const onDone = vi.fn(async () => {})
    // `finish` stores the computer's setup as complete only if there is a bridge, even an empty
    // one. A test's own `bridge` still wins, as the options are spread last.
    const isInApp = options.where === 'desktop' || options.where === 'replay'
    const onboarding = createOnboarding({
      owner: 'ada',
      where: 'browser',
      isWindows: false,
      api: account.api,
      bridge: isInApp ? {} : undefined,
      connectMeetingCalendar: async () => ({ url: 'https://calendar.example/allow' }),
      openExternal: async () => {},
      onDone,
      ...options,
    })
    // Before this the record is null, and the method and `automatic` are mere defaults.
    await onboarding.load()
    const error = () => onboarding.operations.store.getState().error
    return { ...onboarding, onDone, error }
  }
  return { open, answers, requests, sent, preferences }
}

/**
 * Each entry names the step that is gone to, not the one that is left. These are the writes where
 * no permissions are asked for.
 */
const onward = ['PATCH automatic', 'PATCH calendar', 'POST complete']

test.each([
  ['desktop', 'desktop', ['PATCH automatic', 'PATCH permissions', 'PATCH calendar', 'POST complete']],
  ['desktop', 'invite', onward],
  ['replay', 'desktop', ['preferences', 'preferences', 'preferences']],
  ['replay', 'invite', ['preferences', 'preferences']],
  ['browser', 'invite', onward],
  ['phone', 'invite', onward],
  ['phone', 'desktop', onward],
] as const)('the way in the %s with “%s” ends', async (where, method, expected) => {
  // A replay begins with a completed record, which would end any other onboarding while it loads.
  const { open, sent } = startService({ completed: where === 'replay', step: 'capture' })
  const { store, goOn, onDone } = await open({ where })
  store.setState({ method })
  // One press for each expected write. `onDone` is checked before each press, so it has to come
  // with the last one and no sooner.
  for (const _ of expected) {
    expect(onDone).not.toHaveBeenCalled()
    await goOn()
  }
  expect(onDone).toHaveBeenCalledOnce()
  // A replay's writes carry no step and stay “preferences”; the others become, for example, “PATCH
  // calendar”.
  const steps = sent.map(([request, change]) => ['step' in change && change.step, request])
  expect(steps.map(([step, request]) => (step ? `${request} ${step}` : request))).toEqual(expected)
  expect(sent.at(-1)?.[1]).toMatchObject({ recording_method: method, auto_record: true })
  // A computer is asked once, however its account got through.
  expect(desktopSetupComplete('ada')).toBe(where === 'desktop' || where === 'replay')
})

test('leaving a step says what was skipped', async () => {
  const { open, sent } = startService()
  const access: RecordingAccess = { microphone: true, systemAudio: false, video: true, supported: true }
  const { goOn, access: shown } = await open({
    where: 'desktop',
    bridge: { recordingAccess: async () => access },
  })
  await goOn()
  await goOn()
  await shown.read()
  await goOn()
  await goOn()
  const skipped = { permissions_skipped: true }
  // The first two writes leave 'capture' and 'automatic', which have nothing to report on a
  // desktop. The third leaves the permissions: with a microphone but no system audio, `!(true &&
  // false)` gives `permissions_skipped: true`.
  expect(sent.slice(2).map(([, change]) => change)).toMatchObject([skipped, { calendar_skipped: true }])
})

test('a choice against recording by itself outlives a reload, which reads other preferences', async () => {
  const { open, sent } = startService()
  const before = await open({ where: 'phone' })
  await before.goOn()
  before.store.setState({ automatic: false })
  await before.goOn()

  // The preferences still say `auto_record: true`. As the record has got past 'capture', `read`
  // takes the `false` that was saved there instead.
  const after = await open({ where: 'phone' })
  expect(after.step()).toBe('calendar')
  await after.goOn()
  expect(sent.at(-1)).toEqual(['POST', expect.objectContaining({ auto_record: false })])
})

test('a save whose answer got lost has arrived; one that is refused leaves everything as it was', async () => {
  const { open, answers } = startService()
  const { goOn, step, error } = await open({ where: 'phone' })
  // The usual handler is kept, so that the change is stored before the failure is returned. The
  // step then has to move on without an error.
  const save = answers['PATCH /meeting-onboarding'] as (change: object) => void
  answers['PATCH /meeting-onboarding'] = (change: object) => {
    save(change)
    return new TypeError('Failed to fetch')
  }
  await goOn()
  expect([step(), error()]).toEqual(['automatic', ''])

  // After 'automatic' a phone would go to 'calendar', so staying here shows that the refused save
  // moved nothing.
  answers['PATCH /meeting-onboarding'] = new AnswerError('Not now.', 503)
  await goOn()
  expect([step(), error()]).toEqual(['automatic', 'Not now.'])

  // An answer that only claims to have saved
  answers['PATCH /meeting-onboarding'] = {}
  // An empty object doesn't confirm the step 'calendar' that was asked for.
  await goOn()
  expect([step(), error()]).toEqual(['automatic', 'Something went wrong. Please try again.'])
})

test('a service that keeps only the step holds nobody up', async () => {
  const { open, answers } = startService()
  // `save` hands the step to `changeFields` apart from the other answers. Here only the step comes
  // back, without the method or `auto_record`, and that must be enough.
  answers['PATCH /meeting-onboarding'] = ({ step }: MeetingOnboardingState) => ({ completed: false, step })
  const { goOn, step, error } = await open({ where: 'phone' })
  await goOn()
  expect([step(), error()]).toEqual(['automatic', ''])
})

test('a computer is set up only once the service has the choice against recording by itself', async () => {
  const { open, answers, preferences } = startService({ completed: true })
  // Takes over the method but leaves `auto_record` at true. The first press agrees with that; the
  // second sends false, gets true back and must not move on.
  answers['PATCH /recording-preferences'] = ({ recording_method }: MeetingOnboardingState) => ({
    ...Object.assign(preferences, { recording_method }),
  })
  const { store, goOn, step, error } = await open({ where: 'replay' })
  await goOn()
  store.setState({ automatic: false })
  await goOn()
  expect([step(), error()]).toEqual(['automatic', 'Something went wrong. Please try again.'])
})

test('a computer is set up also where the record leaves out what is off', async () => {
  const { open, answers } = startService({ completed: true })
  answers['PATCH /recording-preferences'] = answers['GET /recording-preferences'] = {
    recording_method: 'desktop',
  }
  const { store, goOn, step, error } = await open({ where: 'replay' })
  // Without the field `read` arrives at true, since `undefined !== false`, so the choice has to be
  // turned off here. An answer that lacks `auto_record` then passes for off.
  store.setState({ automatic: false })
  await goOn()
  expect([step(), error()]).toEqual(['automatic', ''])
})

test('a hand-over that fails is repeated alone, and never runs twice at once', async () => {
  const { open, requests } = startService({ completed: false, step: 'calendar' })
  // Keeps the hand-over pending until the test settles it, so that a second finder of the
  // completion arrives while the first still waits.
  const handOver = Promise.withResolvers<void>()
  const onDone = vi.fn(() => handOver.promise)
  const { goOn, followOtherDevices, store, error, handOver: tryAgain } = await open({ onDone })
  const stop = followOtherDevices()
  // Awaiting this here would hang, because it ends only with the hand-over. Of the two GETs waited
  // for below, one came from loading and the other comes from `followOtherDevices`.
  const finished = goOn()
  // The live feed tells of the same completion.
  await expect.poll(() => requests.filter((one) => one === 'GET /meeting-onboarding')).toHaveLength(2)
  // Both callers share the promise in `handingOver`, hence the single call of `onDone`. The
  // failure clears it, which makes another try possible.
  handOver.reject(new Error('Out of order'))
  await finished
  stop()
  expect(onDone).toHaveBeenCalledOnce()
  expect([store.getState().isComplete, error()]).toEqual([true, 'Out of order'])

  // `handOver` runs `finish` alone, so the second try calls `onDone` again but sends no request.
  const sentBefore = requests.length
  onDone.mockResolvedValue()
  await tryAgain()
  expect([onDone.mock.calls.length, requests.length, error()]).toEqual([2, sentBefore, ''])
})

test('whoever is in the app already isn’t led there again when the last answer comes late', async () => {
  const { open, answers } = startService({ completed: false, step: 'calendar' })
  const save = answers['POST /meeting-onboarding'] as (change: object) => object
  const lateAnswer = Promise.withResolvers<void>()
  // The record is complete at once while its answer is held back, so the watcher learns of it
  // before `goOn` does.
  answers['POST /meeting-onboarding'] = async (change: object) => {
    const saved = save(change)
    await lateAnswer.promise
    return saved
  }
  const { goOn, followOtherDevices, onDone } = await open()
  const finished = goOn()
  const stop = followOtherDevices()
  await expect.poll(() => onDone).toHaveBeenCalled()
  // Now `goOn` reaches `finish` as well. `handingOver` still holds the promise of the hand-over
  // that succeeded, so `onDone` isn't called again.
  lateAnswer.resolve()
  await finished
  stop()
  expect(onDone).toHaveBeenCalledOnce()
})

test('a calendar that is allowed in the browser ends the onboarding by itself', async () => {
  const { open, answers, sent } = startService({ completed: false, step: 'calendar' })
  const openExternal = vi.fn(async () => {})
  const { calendars, onDone } = await open({ openExternal })
  const stop = calendars.follow()
  await calendars.connect({ slug: 'googlecalendar', label: 'Google Calendar', icon: 'google', listedAs: [] })
  expect(openExternal).toHaveBeenCalledWith('https://calendar.example/allow')
  // An expired account must not count as connected. The answer holds this very array, so the push
  // below changes what the next read finds.
  const items = [{ status: 'EXPIRED', service_slug: 'googlecalendar' }]
  answers['GET /calendar-accounts'] = { items }
  publishEvent(null)
  // Google Calendar was opened, but Outlook is the one that is active: that ends the onboarding
  // too.
  items.push({ status: 'ACTIVE', service_slug: 'outlook' })
  publishEvent(null)
  await expect.poll(() => onDone).toHaveBeenCalled()
  stop()
  // Two events were published and `goOn` was never called, yet exactly one write may go out.
  expect(sent).toEqual([['POST', expect.objectContaining({ step: 'complete', calendar_skipped: false })]])
})

test.each([
  [undefined, 'The macOS download isn’t available yet.'],
  ['http://downloads.example/Tandelo.dmg', 'Download unavailable. Please try again later.'],
  ['javascript:alert(1)', 'Download unavailable. Please try again later.'],
  ['no address', 'Download unavailable. Please try again later.'],
])('the installer at %s isn’t fetched, and nothing is stored', async (macos, text) => {
  const { open, answers, sent } = startService()
  answers['GET /config'] = { downloads: { macos } }
  const { download, error } = await open()
  // The onboarding stands at 'capture', where a download would save 'automatic'. `findInstaller`
  // throws before that, which is why `sent` stays empty.
  await download()
  expect(error()).toContain(text)
  expect(sent).toEqual([])
})
