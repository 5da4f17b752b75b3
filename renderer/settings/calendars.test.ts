/*
 * Runs createCalendars in a workspace whose service answers are set by hand, and checks which
 * accounts are listed, what a failed disconnection leaves behind and what a new connection opens.
 * The account list is served from `stored`, so a test changes what the service holds by changing
 * that array. `connect` and `open` are mocks, so no page is really opened.
 */
import { expect, test, vi } from 'vitest'
import { AnswerError } from '#common/answer-error.ts'
import { startWorkspace } from '#renderer/workspace.test-support.ts'
import { createCalendars } from './calendars.ts'

const calendar = (id: string, service_slug: string, status = 'ACTIVE') => ({ id, service_slug, status })

function startCalendars(connected: Parameters<typeof calendar>[] = []) {
  const { app, answers, showError } = startWorkspace()
  const stored = { items: connected.map((one) => calendar(...one)) }
  // The object is new for each request but holds the same `items` array, so a splice during a test
  // shows in the next read.
  answers['GET /calendar-accounts'] = () => ({ ...stored })
  const connect = vi.fn(async (): Promise<object> => ({ url: 'https://accounts.example' }))
  const open = vi.fn(async () => {})
  const calendars = createCalendars(app, { connect, open })
  const ids = () => calendars.store.getState().calendars?.map(({ id }) => id)
  return { ...calendars, answers, stored, showError, connect, open, ids }
}

const three: Parameters<typeof calendar>[] = [
  ['a', 'googlecalendar'],
  ['b', 'outlook'],
  ['c', 'googlecalendar'],
]

test('lists the calendars that work, and nothing else', async () => {
  const { refresh, ids } = startCalendars([...three, ['d', 'gmail'], ['e', 'googlecalendar', 'EXPIRED']])
  // Still null in the store before the first read, which is not the same as an empty list.
  expect(ids()).toBeUndefined()
  await refresh()
  expect(ids()).toEqual(['a', 'b', 'c'])
})

test.each([
  ['comes back when the service refuses', new AnswerError('Not now.', 403), false, ['a', 'b', 'c']],
  ['stays away when only the answer was lost', new TypeError('Failed to fetch'), true, ['a', 'c']],
])('a disconnected calendar leaves at once, and %s', async (_, failure, isGone, expected) => {
  const { refresh, disconnectCalendar, answers, stored, showError, ids } = startCalendars(three)
  await refresh()
  answers['DELETE /accounts/b'] = () => {
    // This runs while the DELETE is being answered, so it proves that the row left before the
    // outcome was known.
    expect(ids()).toEqual(['a', 'c'])
    // Index 1 is `b`. The service has dropped it although the caller sees a failure, so the read
    // that follows finds only `a` and `c`.
    if (isGone) stored.items.splice(1, 1)
    return failure
  }
  const outcome = await disconnectCalendar('b').catch((error: unknown) => error)
  // A lost answer counts as success and resolves with nothing; a refusal rejects with the very
  // same error object.
  expect(outcome).toBe(isGone ? undefined : failure)
  expect(ids()).toEqual(expected)
  expect(showError.mock.calls).toEqual(
    isGone ? [] : [['Could not disconnect calendar. It has been restored.']],
  )
})

test.each([
  [{ connected: true }, [], undefined],
  [{ url: 'https://accounts.example' }, [['https://accounts.example']], undefined],
  [{}, [], 'Something went wrong. Please try again.'],
])('an answer of %j to a new connection opens %j', async (answer, opened, error) => {
  const { connectCalendar, connect, open } = startCalendars()
  connect.mockResolvedValue(answer)
  const failure = await connectCalendar('googlecalendar').catch(({ message }: Error) => message)
  expect(failure).toBe(error)
  expect(open.mock.calls).toEqual(opened)
})
