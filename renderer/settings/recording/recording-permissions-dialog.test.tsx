/*
 * Drives the real dialog in a browser against a fake bridge whose answers the tests replace as
 * they go. The interval is faked, so the repeated reading happens when a test advances the clock
 * by 1,000 ms. Covered are how granted access shows up, which of two overlapping answers wins, how
 * a waiting recording starts, and how the dialog is left.
 */
import { expect, test, vi } from 'vitest'
import { page, userEvent } from 'vitest/browser'
import type { RecordingAccess, RecordingStateSnapshot } from '#bridge/contract.ts'
import { mount } from '#renderer/mount.test-support.ts'
import { stopTimers } from '#renderer/stop-timers.test-support.ts'
import { RecordingPermissionsDialog } from './recording-permissions-dialog.tsx'

const none: RecordingAccess = { microphone: false, systemAudio: false, video: false, supported: true }
const enough = { ...none, microphone: true, systemAudio: true }
/**
 * No error and no phase that closes the dialog, so a start answered with this leads to a fresh
 * reading of the access.
 */
const idle = { phase: 'idle', error: '' } as RecordingStateSnapshot

function openDialog({ resume = false, access = none } = {}) {
  stopTimers({ toFake: ['setInterval', 'clearInterval'] })
  const bridge = {
    recordingAccess: vi.fn(async () => access),
    requestRecordingPermission: vi.fn(async () => access),
    closePermissionGuide: vi.fn(async () => {}),
    recordingCommand: vi.fn(async () => idle),
  }
  const onClose = vi.fn()
  const dialog = mount(<RecordingPermissionsDialog resume={resume} onClose={onClose} bridge={bridge} />)
  return { bridge, onClose, ...dialog }
}

const button = (name: string) => page.getByRole('button', { name, exact: true })

test('what is allowed in the system’s settings shows up, and is enough without the screen', async () => {
  const { bridge, onClose, unmount } = openDialog()
  await expect.element(button('Done')).toBeDisabled()
  // Fails one reading only, that of the next tick. A failed reading clears the access, which
  // brings back the checking line beside the error.
  bridge.recordingAccess.mockRejectedValueOnce(new Error('Capture helper failed'))
  vi.advanceTimersByTime(1_000)
  await expect.element(page.getByRole('alert')).toHaveTextContent('Capture helper failed')
  await expect.element(page.getByText('Checking permissions…')).toBeVisible()
  bridge.recordingAccess.mockResolvedValue(enough)
  vi.advanceTimersByTime(1_000)
  await expect.element(page.getByRole('img', { name: 'System audio enabled' })).toBeVisible()
  await expect.element(button('Allow screen recording')).toBeEnabled()
  await button('Done').click()
  expect(onClose).toHaveBeenCalled()
  // Without `resume`, Done just closes and starts no recording.
  expect(bridge.recordingCommand).not.toHaveBeenCalled()
  unmount()
  expect(bridge.closePermissionGuide).toHaveBeenCalled()
})

test('a request holds the dialog, and its answer counts before what was read meanwhile', async () => {
  const { bridge, onClose } = openDialog()
  // Both promises are held open, so the test decides which answer arrives first.
  const request = Promise.withResolvers<RecordingAccess>()
  const reading = Promise.withResolvers<RecordingAccess>()
  bridge.requestRecordingPermission.mockReturnValue(request.promise)
  bridge.recordingAccess.mockReturnValue(reading.promise)
  await button('Enable Microphone').click()
  await expect.element(button('Enable System audio')).toBeDisabled()
  // Escape goes through the same cancel as the button, and must not close anything while the
  // request is running.
  await userEvent.keyboard('{Escape}')
  expect(onClose).not.toHaveBeenCalled()

  vi.advanceTimersByTime(1_000)
  request.resolve({ ...none, microphone: true })
  const sign = page.getByRole('img', { name: 'Microphone enabled' })
  await expect.element(sign).toHaveFocus()
  // The older reading ends last and says that nothing is allowed. It began when the change count
  // was 1, the request's answer made it 2, so it is dropped.
  reading.resolve(none)
  await expect.element(button('Enable System audio')).toBeEnabled()
  await expect.element(sign).toBeVisible()
})

test('a recording that waited for access starts from here, once nothing blocks it any more', async () => {
  const { bridge, onClose } = openDialog({ resume: true, access: enough })
  // Withdrawn after the dialog has read it: the start button is still enabled, and only the
  // reading after the failed start reveals the gap.
  bridge.recordingAccess.mockResolvedValue({ ...none, microphone: true })
  await button('Start recording').click()
  await expect.element(button('Enable System audio')).toBeEnabled()
  await expect.element(button('Start recording')).toBeDisabled()

  bridge.recordingAccess.mockResolvedValue(enough)
  vi.advanceTimersByTime(1_000)
  // An error inside an ordinary answer has to be shown like a rejected call, and must keep the
  // dialog open.
  bridge.recordingCommand.mockResolvedValueOnce({ ...idle, error: 'Microphone unavailable' })
  await button('Start recording').click()
  await expect.element(page.getByRole('alert')).toHaveTextContent('Microphone unavailable')
  expect(onClose).not.toHaveBeenCalled()
  bridge.recordingCommand.mockResolvedValueOnce({ ...idle, phase: 'starting' })
  await button('Start recording').click()
  await expect.poll(() => onClose).toHaveBeenCalled()
  // One call for each press: answered with idle, then with an error, then with starting.
  expect(bridge.recordingCommand.mock.calls).toEqual([['retry-start'], ['retry-start'], ['retry-start']])
})

test('leaving forgets the waiting recording; when that fails, the second try leaves all the same', async () => {
  const { bridge, onClose } = openDialog({ resume: true })
  // Rejects both times, so the second Cancel closes in spite of a failure and not because the
  // command went through.
  bridge.recordingCommand.mockRejectedValue(new Error('Sign in before recording a meeting.'))
  await button('Cancel').click()
  await expect.element(page.getByRole('alert')).toHaveTextContent('Sign in before recording a meeting.')
  expect(onClose).not.toHaveBeenCalled()
  await button('Cancel').click()
  await expect.poll(() => onClose).toHaveBeenCalled()
  expect(bridge.recordingCommand).toHaveBeenCalledWith('dismiss-permissions')
})
