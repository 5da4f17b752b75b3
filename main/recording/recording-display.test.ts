/*
 * Runs a pretended recording controller against the real display and notifications, and checks
 * which waiting recordings lead to a notice. Controller changes reach the display through
 * `update`, which compares the pending list with the signed-in owner. The steps build on each
 * other: each leaves its recordings for the next.
 */
import { expect, test, vi } from 'vitest'
import { MeetingNotifications } from '../notices/meeting-notifications.ts'
import { pretendProgram } from '../notices/pretended-program.test-support.ts'
import { mira, pretendRecording } from './pretended-recording.test-support.ts'
import { createRecordingDisplay } from './recording-display.ts'

test('tells of a recording that could not be sent, and of none that only its user interrupts', async () => {
  const { parts, folders, controller, update, upload, saved, stopAndSend } = await pretendRecording()
  const { program, shown } = pretendProgram()
  const notifications = new MeetingNotifications(() => false, program)
  await notifications.setOwner(mira.owner)
  const display = createRecordingDisplay(program, parts, {
    icon: { show() {}, onPress() {}, destroy() {} },
    menuActions: { updater: { state: () => ({}) } } as never,
    overlay: { update() {}, audioLevel() {}, isChatOpen: () => false, destroy() {} },
    notifications,
    meetingEnd: { followRecording() {}, dropSignpost() {} } as never,
    updateSnapshot: vi.fn(),
  })
  // Wired only now, because the display is built from the same `parts`.
  update.mockImplementation(display.update)

  upload.mockRejectedValueOnce(new Error('Upload interrupted'))
  await controller.start('Review')
  await stopAndSend()
  expect(shown()).toEqual(['Review: Meeting processing failed. Open the meeting to retry.'])

  const { pending } = folders
  // The display is updated after the folders are read but before the controller takes the result,
  // so it still sees the old list.
  vi.spyOn(folders, 'pending').mockImplementation(async (owner) => {
    const found = await pending(owner)
    // Something else changes meanwhile, such as the agenda.
    update()
    return found
  })
  // The look at the folders after an upload is out of date as soon as another one begins.
  saved.mockImplementation(() => void setImmediate(() => controller.refresh()))
  await controller.start('Sales')
  await controller.setSession(null)
  await notifications.setOwner(undefined)
  await notifications.setOwner(mira.owner)
  await controller.setSession(mira)
  // Review, then Sales: only Sales waited for its owner, so Review isn't sent again.
  await expect.poll(() => upload).toHaveBeenCalledTimes(2)
  await controller.whenSent()

  await controller.start('Stand-up')
  await controller.shutdown()
  // Review and Stand-up; `shuttingDown` keeps the latter from being told as failed.
  expect(controller.pending).toHaveLength(2)
  expect(shown()).toEqual([])
})
