/*
 * Runs `removeRemote` against scripted answers and checks both its result and the requests it
 * made. Each row lists the answers in order, so their number also says how many requests are
 * expected.
 */
import { expect, test, vi } from 'vitest'
import { createRemoteRemoval } from './remove-meeting.ts'

const failed = 'Could not remove recording. Please try again.'
const outage = new TypeError('fetch failed')

test.each([
  [
    'never had it',
    [
      [404, {}],
      [404, {}],
    ],
    'removed',
  ],
  [
    'waits for the rest of it',
    [
      [200, { status: 'uploading' }],
      [200, {}],
    ],
    'removed',
  ],
  ['has it complete', [[200, { status: 'ready' }]], 'complete'],
  ['works on it', [[200, { status: 'transcribing' }]], 'complete'],
  ['can’t say', [[500, {}]], failed],
  ['can’t be reached', [outage], failed],
  [
    'fails to delete it',
    [
      [200, { status: 'failed' }],
      [500, {}],
    ],
    failed,
  ],
] as [string, (TypeError | [number, object])[], string][])(
  'removing a recording when the service %s',
  async (_, answers, expected) => {
    // A copy, because `answers.length` is still needed below after the queue has been emptied.
    const left = [...answers]
    const request = vi.fn(async (_address: string, _init: RequestInit) => {
      const answer = left.shift()
      // An outage is thrown as `fetch` would throw it, and so is a request beyond the script.
      if (!answer || answer instanceof Error) throw answer
      return Response.json(answer[1], { status: answer[0] })
    })
    const { removeRemote } = createRemoteRemoval('http://service', request as unknown as typeof fetch)
    // Success and failure both become one string, so a single column can hold either.
    expect(await removeRemote('a/b', 'token').catch(({ message }) => message)).toBe(expected)
    const calls = request.mock.calls.map(([address, { method }]) => `${method} ${address}`)
    // One answer means that only the GET went out: whatever is complete or unclear is never
    // deleted. The slash in the id must arrive encoded.
    expect(calls).toEqual(
      ['GET http://service/recordings/a%2Fb', 'DELETE http://service/meetings/a%2Fb'].slice(
        0,
        answers.length,
      ),
    )
  },
)
