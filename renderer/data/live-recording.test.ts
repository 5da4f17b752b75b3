/*
 * Checks that aborting the account's signal calls the function that `onRecordingState` returned,
 * once and without passing it the abort event.
 */
import { expect, test, vi } from 'vitest'
import type { Account } from './account.ts'
import { createLiveRecording } from './live-recording.ts'

test('nobody listens to the recordings of an account that has ended', () => {
  const account = new AbortController()
  const end = vi.fn()
  createLiveRecording({ id: 'ada', signal: account.signal } as Account, { onRecordingState: () => end })
  account.abort()
  expect(end).toHaveBeenCalledExactlyOnceWith()
})
