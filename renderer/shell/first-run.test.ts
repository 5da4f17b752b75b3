/*
 * Runs the first-run gates through the bot list's refresh, since creating them registers their
 * check to go before it. The tests set the service's answers, refresh, then look at the gates, the
 * place shown and the requests made.
 */
import { expect, test } from 'vitest'
import { meetingTarget } from '#renderer/app/place.ts'
import { startWorkspace } from '#renderer/workspace.test-support.ts'
import { createFirstRun } from './first-run.ts'

function startFirstRun(options?: Parameters<typeof startWorkspace>[0]) {
  const workspace = startWorkspace(options)
  // The second argument says that this computer's recording set-up is done, so `meetingSetup` can
  // become true only through an unfinished onboarding.
  return { ...workspace, gates: createFirstRun(workspace.app, () => true).store }
}

// An empty answer is not an unfinished onboarding: `completed` is undefined rather than false and
// `step` is not 'complete', so the bots stay in view.
test.each([
  { onboarding: { completed: false }, phone: false, setup: true, section: 'meetings' },
  { onboarding: { completed: false }, phone: true, setup: true, section: 'meetings' },
  { onboarding: {}, phone: false, setup: false, section: 'bots' },
  { onboarding: { completed: true, step: 'complete' }, phone: false, setup: false, section: 'meetings' },
])('$onboarding (phone: $phone) opens $section', async ({ onboarding, phone, setup, section }) => {
  const { answers, bots, gates, app } = startFirstRun({ phone })
  answers['GET /meeting-onboarding'] = onboarding
  await bots.refresh()
  expect(gates.getState()).toMatchObject({ meetingSetup: setup, setupReady: true })
  expect(app.get().section).toBe(section)
  expect(bots.get().isReady).toBe(true)
})

test.each([
  { opened: 'the settings', section: 'meetings', place: { modal: 'settings' } },
  { opened: 'a meeting', section: 'meetings', place: { meetingTarget: meetingTarget('standup') } },
  { opened: 'a conversation', section: 'bots', place: { selected: 'penny' } },
] as const)('$opened, opened while the service is asked, stays open', async ({ section, place }) => {
  const { answers, bots, app } = startFirstRun()
  // An answer given as a function runs during the request, which places the user's move between
  // the question and the decision about the section.
  answers['GET /meeting-onboarding'] = () => {
    app.go(place)
    return { completed: true, step: 'complete' }
  }
  await bots.refresh()
  expect(app.get()).toMatchObject({ section, ...place })
})

test('the checks are repeated until they have completed once, also by partial refreshes', async () => {
  const { answers, bots, countOf } = startFirstRun()
  answers['GET /account/provisioning'] = new Error('Out of order')
  await expect(bots.refresh()).rejects.toThrow('Out of order')
  expect(bots.get().isReady).toBe(false)
  answers['GET /account/provisioning'] = { status: 'ready' }
  await bots.refresh(['penny'])
  await bots.refresh(['penny'])
  // The first refresh posts and then fails on provisioning, the second posts again and completes,
  // the third skips the checks: two posts.
  expect(countOf('POST /account/initialize')).toBe(2)
})

test('a pending deletion ends the refresh', async () => {
  const { answers, bots, gates, requests } = startFirstRun()
  answers['GET /account/deletion'] = { pending: true }
  await bots.refresh()
  expect(gates.getState().deletionPending).toBe(true)
  // The exact list proves that neither the initialisation nor the bot list was requested after the
  // deletion answer.
  expect(requests).toEqual(['GET /account/deletion'])
})
