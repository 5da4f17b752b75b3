/*
 * Runs the live meeting requests against a pretended recording, to see which bot messages count as
 * answers and when a failed question reaches `tellUnsent`. The meeting is a bare object with just
 * the fields a test needs, put into `parts.engine` after the fact. That works because the requests
 * read `parts.engine.liveMeeting` at each call and keep no copy.
 */
import { expect, type Mock, test, vi } from 'vitest'
import type { LiveMeeting } from '../equipment/live-meeting.ts'
import { ben, hold, pretendRecording } from '../pretended-recording.test-support.ts'
import type { RecordingParts } from '../recording-parts.ts'
import { createLiveMeetingRequests } from './live-meeting-requests.ts'

test('only what a bot answers about the meeting counts as that, not its other messages', async () => {
  const { parts } = await pretendRecording()
  const { isAnswer } = createLiveMeetingRequests(parts, { isChatOpen: vi.fn(), tellUnsent: vi.fn() })
  const state = { working: true, replies: [{ id: 'earlier' }] }
  const live = { botId: 'otto', state } as unknown as LiveMeeting
  expect(isAnswer('otto', 'new')).toBe(false)
  Object.assign(parts.engine, { liveMeeting: live })
  expect([isAnswer('otto', 'new'), isAnswer('penny', 'new')]).toEqual([true, false])
  // With the bot no longer at work, only ids among the replies count: 'new' is there, 'reminder'
  // isn't.
  Object.assign(state, { working: false, replies: [{ id: 'earlier' }, { id: 'new' }] })
  expect([isAnswer('otto', 'new'), isAnswer('otto', 'reminder')]).toEqual([true, false])
})

// Each row names a change made while the question is still unanswered, and the contents that
// `tellUnsent` must then have received.
test.each([
  ['while it is recorded', () => {}, []],
  ['once its chat is closed', (_, isChatOpen) => isChatOpen.mockReturnValue(false), [['Who pays?']]],
  [
    'while the recording is being stopped',
    ({ controller, engine }) => {
      hold(engine, 'stop')
      void controller.stop()
    },
    [['Who pays?']],
  ],
  ['once the recording has ended', ({ controller }) => controller.stop(), [['Who pays?']]],
  ['once somebody else is signed in', ({ controller }) => controller.setSession(ben), []],
] satisfies [string, (parts: RecordingParts, isChatOpen: Mock<() => boolean>) => unknown, string[][]][])(
  'a question about the meeting that fails %s',
  async (_when, change, told) => {
    const { parts, controller } = await pretendRecording()
    await controller.start()
    const answer = Promise.withResolvers<unknown>()
    // It carries the active recording's id, since a different one would count as over from the
    // start.
    const live = { id: controller.active?.id, question: () => answer.promise } as unknown as LiveMeeting
    Object.assign(parts.engine, { liveMeeting: live })
    const tellUnsent = vi.fn()
    const isChatOpen = vi.fn(() => true)
    const requests = createLiveMeetingRequests(parts, { isChatOpen, tellUnsent })
    const question = requests.question('Who pays?', crypto.randomUUID())
    await change(parts, isChatOpen)
    // Fails only after the change, because phase, chat and owner are looked at once the question
    // has failed.
    answer.reject(new Error('Connection lost'))
    await expect(question).rejects.toThrow('Connection lost')
    expect(tellUnsent.mock.calls.map(([content]) => [content])).toEqual(told)
  },
)
