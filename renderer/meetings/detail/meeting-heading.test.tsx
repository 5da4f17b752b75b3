/*
 * Checks the heading of a meeting that this computer is recording while the service already calls
 * it uploading. One id stands in both the stubbed desktop state and the meeting, and that match is
 * what the heading goes by.
 */
import { expect, test, vi } from 'vitest'
import { page } from 'vitest/browser'
import type { Meeting } from '#common/records/meeting.ts'
import { mount } from '#renderer/mount.test-support.ts'
import { signInPage } from '#renderer/signed-in-page.test-support.ts'

const running = { id: crypto.randomUUID(), title: 'Harbour shop visit' }
vi.stubGlobal('desktop', {
  recordingState: async () => ({ phase: 'recording', pending: [], live: running }),
})
const { service } = await signInPage()
/**
 * Imported only here, since a static import would be evaluated before the desktop is stubbed and
 * the page signed in.
 */
const { MeetingHeading } = await import('./meeting-heading.tsx')

test('a meeting that is still being recorded here isn’t said to be uploaded', async () => {
  const meeting: Meeting = { ...running, status: 'uploading', started_at: '2026-03-02T09:00' }
  await service.next(`GET /recordings/${meeting.id}`, { body: meeting }, 2)
  const { place } = mount(
    <MeetingHeading meeting={meeting} isPending={false} error="" refresh={async () => {}} />,
  )
  await expect.element(page.getByText('Mon, Mar 2, 2026')).toBeVisible()
  // What the service says of the recording comes later than the heading.
  const isAnswered = async () =>
    (await service.requests()).some(({ path, status }) => path.includes('/recordings/') && status)
  // Without this wait the check below could pass merely because no answer had come yet.
  await expect.poll(isAnswered).toBe(true)
  expect(place.textContent).not.toContain('Uploading')
})
