/*
 * Plays a status read that is overtaken by the user's consent, and checks that the request reports
 * the newer state without opening the settings.
 */
import { expect, test, vi } from 'vitest'
import { createCaptureAccess } from './capture-access.ts'

test('nobody who has just allowed the computer’s sound is sent to its settings', async () => {
  const allowed = { microphone: true, systemAudio: false, video: true }
  const slowness = Promise.withResolvers<void>()
  const openRecordingSettings = vi.fn()
  const access = createCaptureAccess({
    platform: 'darwin',
    file: { read: async () => undefined, write: async () => {} },
    helper: {
      async run(command: string) {
        if (command === 'audio') allowed.systemAudio = true
        // Copied before the wait, so a slow status still tells what was allowed when it was asked
        // for.
        const answer = { ...allowed }
        if (command === 'status') await slowness.promise
        return answer
      },
    },
    guide: { openRecordingSettings, closePermissionGuide() {} },
  } as never)

  // Both calls wait for the same load of the defaults, and the first goes on first: its status
  // copies false before `audio` sets true.
  const before = access.recordingAccess()
  const after = access.requestRecordingPermission('systemAudio')
  // The helper asks, and its user allows it, while the first answer is still on its way.
  await expect.poll(() => allowed.systemAudio).toBe(true)
  slowness.resolve()
  expect(await before).toMatchObject({ systemAudio: false })
  expect(await after).toMatchObject({ systemAudio: true })
  expect(openRecordingSettings).not.toHaveBeenCalled()
})
