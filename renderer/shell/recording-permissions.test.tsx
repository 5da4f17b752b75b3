/*
 * Plays the desktop app's part with a stubbed `desktop` and watches the permissions dialog as the
 * recording changes its phase. Once a recording has run, the offer to start one is gone for good,
 * even when the phase is idle again.
 */
import { expect, test, vi } from 'vitest'
import { page } from 'vitest/browser'
import type { RecordingStateSnapshot } from '#bridge/contract.ts'
import { mount } from '#renderer/mount.test-support.ts'
import { signInPage } from '#renderer/signed-in-page.test-support.ts'

/**
 * Replaced by the listener that the page registers, after which a call plays a message from the
 * desktop app.
 */
let tell = (_recording: Partial<RecordingStateSnapshot>) => {}
vi.stubGlobal('desktop', {
  onRecordingState: (listener: typeof tell) => (tell = listener),
  recordingAccess: async () => ({ microphone: true, systemAudio: true, video: true, supported: true }),
})
await signInPage()
/**
 * Imported only now, so that the stub and the signed-in page are there when these modules first
 * run.
 */
const { meetings } = await import('#renderer/meetings/meetings.ts')
const { RecordingPermissions } = await import('./recording-permissions.tsx')

test('offers to start the recording that lacked a permission, unless that has run already', async () => {
  meetings().set({ recordingPermissions: 'start' })
  mount(<RecordingPermissions />)
  await expect.element(page.getByRole('button', { name: 'Start recording' })).toBeEnabled()
  tell({ phase: 'recording' })
  await expect.element(page.getByRole('button', { name: 'Done' })).toBeEnabled()
  tell({ phase: 'idle' })
  await expect.element(page.getByRole('button', { name: 'Start recording' })).not.toBeInTheDocument()
  await page.getByRole('button', { name: 'Done' }).click()
  await expect.element(page.getByRole('dialog')).not.toBeInTheDocument()
})
