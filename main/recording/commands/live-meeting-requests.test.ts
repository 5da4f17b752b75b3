import { expect, test } from 'vitest'
import type { LiveMeeting } from '../equipment/live-meeting.ts'
import { pretendRecording } from '../pretended-recording.test-support.ts'
import { createLiveMeetingRequests } from './live-meeting-requests.ts'

test('only what a bot answers about the meeting counts as that, not its other messages', async () => {
  const { parts } = await pretendRecording()
  const { isAnswer } = createLiveMeetingRequests(parts)
  const state = { working: true, replies: [{ id: 'earlier' }] }
  const live = { botId: 'otto', state } as unknown as LiveMeeting
  expect(isAnswer('otto', 'new')).toBe(false)
  Object.assign(parts.engine, { liveMeeting: live })
  expect([isAnswer('otto', 'new'), isAnswer('penny', 'new')]).toEqual([true, false])
  Object.assign(state, { working: false, replies: [{ id: 'earlier' }, { id: 'new' }] })
  expect([isAnswer('otto', 'new'), isAnswer('otto', 'reminder')]).toEqual([true, false])
})
