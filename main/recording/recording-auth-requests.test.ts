/*
 * Checks how access tokens are asked of the page and handed on: whose answer counts, how long a
 * request waits and what a change of account does to it. The tests collect the requests that are
 * sent and answer by the ids found there, while time passes only when a test moves the clock.
 */
import { expect, test } from 'vitest'
import type { RecordingAuthRequest } from '#bridge/contract.ts'
import { createPlayedClock } from '../played-clock.test-support.ts'
import { createCredentials, RecordingAuthRequests } from './recording-auth-requests.ts'

const refusal = { message: 'Sign in to continue', authRequired: true }

// The empty token has the right type, length and owner, and is refused only because `settle` takes
// it for none. The long one has 16,385 characters, one more than `longestToken` allows.
test.each([
  ['the owner’s token', 'mira', 'token', 'token'],
  ['somebody else’s', 'ben', 'token', refusal],
  ['nothing', null, null, refusal],
  ['an empty one', 'mira', '', refusal],
  ['one that is too long', 'mira', 'x'.repeat(16_385), refusal],
])('the page answers with %s', async (_, owner, token, expected) => {
  const asked: RecordingAuthRequest[] = []
  const requests = new RecordingAuthRequests((request) => asked.push(request), createPlayedClock())
  const answer = requests.request('mira', true).catch((error) => error)
  expect(asked).toMatchObject([{ owner: 'mira', refresh: true }])
  // An unknown id finds no waiting request, so this must leave the real one open for the next
  // line.
  requests.answer('another request', 'mira', 'token')
  requests.answer(asked[0]?.id ?? '', owner, token)
  if (typeof expected === 'string') expect(await answer).toBe(expected)
  else expect(await answer).toMatchObject(expected)
})

test('a page that doesn’t answer in 15 seconds, or isn’t there, counts as signed out, but may be starting', async () => {
  const clock = createPlayedClock()
  const late = new RecordingAuthRequests(() => {}, clock).request('mira', false)
  clock.pass(15_000)
  await expect(late).rejects.toMatchObject({ ...refusal, isOutage: true })
  const gone = new RecordingAuthRequests(() => {
    throw new Error('The page is gone')
  }, clock)
  await expect(gone.request('mira', false)).rejects.toMatchObject(refusal)
})

test('a page that was loaded anew meanwhile is asked once more', async () => {
  const asked: RecordingAuthRequest[] = []
  const requests = new RecordingAuthRequests((request) => asked.push(request), createPlayedClock())
  const token = requests.request('mira', true)
  requests.repeat()
  // The one that was asked first says by itself that it has renewed its session.
  expect(asked.map(({ refresh }) => refresh)).toEqual([true, false])
  requests.answer(asked[1]?.id ?? '', 'mira', 'token')
  expect(await token).toBe('token')
  // The answer has taken the request out of the waiting ones, so there is nothing left to repeat.
  requests.repeat()
  expect(asked).toHaveLength(2)
})

test('a token that comes after its owner has left is no use, but may be asked for when they are back', async () => {
  let signedIn: string | undefined = 'mira'
  const answer = Promise.withResolvers<string>()
  const credentials = createCredentials({ request: () => answer.promise }, () => signedIn)
  const asked = credentials('mira', false)
  // The owner is checked before the request and again after it. This change comes in between, so
  // the second check refuses a token that did arrive.
  signedIn = 'ben'
  answer.resolve('token')
  const changed = { message: 'Recording account changed.', authRequired: true }
  await expect(asked).rejects.toMatchObject(changed)
  await expect(credentials('mira', false)).rejects.toMatchObject(changed)
  signedIn = 'mira'
  expect(await credentials('mira', false)).toBe('token')
})
