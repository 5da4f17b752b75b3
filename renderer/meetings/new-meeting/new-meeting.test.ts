/*
 * Runs the new-meeting functions against a test workspace whose service answers stand in a table
 * that a test can change. `start` builds both, notes what is posted and gives out the prepared
 * outcomes in order. The tests then invite an assistant or ask for the phone's app, and look at
 * the state, the app's modal and the spies.
 */
import { expect, test, vi } from 'vitest'
import { ApiRequestError } from '#renderer/data/client.ts'
import { startWorkspace } from '#renderer/workspace.test-support.ts'
import { createNewMeeting } from './new-meeting.ts'
import { describePhone } from './phone-platform.ts'

/**
 * Without a status it stands for a request that got no answer, which the sender treats like a 500.
 */
const failure = (status?: number) =>
  new ApiRequestError('The assistants are all busy.', { requestKey: '', attempt: 1, method: 'POST', status })

/**
 * Whatever a test passes comes after the `tellFailure` spy and so may replace it, too.
 */
function start(surroundings: Parameters<typeof createNewMeeting>[1] = {}) {
  const workspace = startWorkspace()
  const { app, answers } = workspace
  const sent: { id: string; meet_url: string }[] = []
  const outcomes: unknown[] = []
  answers['POST /recordings'] = (body: (typeof sent)[number]) => {
    sent.push(body)
    // Looked up after a failed post, the invitation is not there, so the failure counts. `??=`
    // leaves an answer that is already in the table.
    answers[`GET /recordings/${body.id}`] ??= failure(404)
    // With the queue empty this is undefined, which passes for success.
    return outcomes.shift()
  }
  const tellFailure = vi.fn()
  const newMeeting = createNewMeeting(app, { tellFailure, ...surroundings })
  async function invite(link: string) {
    newMeeting.setLink(link)
    await newMeeting.invite()
  }
  app.set({ modal: 'invite-assistant' })
  return { ...workspace, ...newMeeting, getInvitation: newMeeting.get, invite, sent, outcomes, tellFailure }
}

test('a meeting gets one assistant, whatever is typed around its link, and another meeting its own', async () => {
  const { invite, sent, outcomes, getInvitation, app, showSuccess } = start()
  // Three failures for four invitations: the last one gets through, which is why success is shown
  // once.
  outcomes.push(failure(503), failure(503), failure(503))
  await invite('meet.google.com/abc-defg-hij')
  expect(getInvitation()).toMatchObject({ error: 'The assistants are all busy.', isInviting: false })
  // The scheme and the trailing space are gone from the canonical address, so the second try
  // carries the id of the first. The same holds for the slash after the Zoom link below.
  await invite('https://meet.google.com/abc-defg-hij ')
  await invite('zoom.us/j/12345678901')
  await invite('zoom.us/j/12345678901/')
  const ids = sent.map(({ id }) => id)
  expect(ids[1]).toBe(ids[0])
  expect(ids[2]).not.toBe(ids[0])
  expect(ids[3]).toBe(ids[2])
  expect(getInvitation().link).toBe('')
  expect(app.get().modal).toBeNull()
  expect(showSuccess).toHaveBeenCalledOnce()
})

test('an invitation whose answer was lost has arrived', async () => {
  const { invite, answers, showSuccess } = start()
  // The post stores the recording and still fails without a status. The lookup by the same id then
  // finds it, and the invitation counts as sent.
  answers['POST /recordings'] = (body: { id: string }) => {
    answers[`GET /recordings/${body.id}`] = { id: body.id }
    return failure()
  }
  await invite('zoom.us/j/12345678901')
  expect(showSuccess).toHaveBeenCalledOnce()
})

test('a failure is told where its user is, and the link is kept', async () => {
  const { invite, outcomes, app, getInvitation, tellFailure } = start()
  // A status below 500 is a definite refusal, so it is thrown on without a lookup.
  outcomes.push(failure(422))
  const invited = invite('zoom.us/j/12345678901')
  // The dialog closes while the post is still under way, so the failure finds it gone and goes to
  // `tellFailure`.
  app.set({ modal: null })
  await invited
  expect(getInvitation()).toMatchObject({ error: '', link: 'zoom.us/j/12345678901' })
  expect(tellFailure).toHaveBeenCalledExactlyOnceWith('The assistants are all busy.', expect.any(Function))
  // Does what the notice's button would do.
  tellFailure.mock.lastCall?.[1]()
  expect(app.get().modal).toBe('invite-assistant')
})

test.each([
  { phone: 'Android 15; Mobile', address: 'https://play.google.com/store/apps', isOpened: true },
  { phone: 'Android 15; Mobile', address: 'https://apps.apple.com/app', isOpened: false },
  { phone: 'iPhone', address: 'https://apps.apple.com/app', isOpened: true },
  { phone: 'iPhone', address: 'http://apps.apple.com/app', isOpened: false },
  { phone: 'iPhone', address: undefined, isOpened: false },
])('a phone ($phone) follows $address to its own store only', async ({ phone, address, isOpened }) => {
  const open = vi.fn()
  const handoffDesktopRecording = vi.fn()
  const { recordHere, answers, app, getInvitation } = start({
    isMobileBrowser: true,
    phone: describePhone(phone),
    open,
    handoffDesktopRecording,
  })
  // Both platforms get the same address, so the phone's own check of scheme and host decides. On
  // Android an address at apps.apple.com becomes undefined and isn't opened.
  answers['GET /config'] = { downloads: { ios: address, android: address } }
  recordHere(false)
  // `recordHere` doesn't hand back the promise of the lookup, so the test has to poll for its
  // result.
  await expect.poll(() => getInvitation().phoneApp).toEqual({ address: isOpened ? address : undefined })
  expect(open.mock.calls).toEqual(isOpened ? [[address]] : [])
  // The dialog opens before the lookup and stays, with or without an address.
  expect(app.get().modal).toBe('phone-app')
  expect(handoffDesktopRecording).not.toHaveBeenCalled()
})
