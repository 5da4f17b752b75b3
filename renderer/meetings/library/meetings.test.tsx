import { expect, test } from 'vitest'
import { page, userEvent } from 'vitest/browser'
import { mount } from '#renderer/mount.test-support.ts'
import { signInPage } from '#renderer/signed-in-page.test-support.ts'

await signInPage({ account: 'lively' })
const { app } = await import('#renderer/app/app.ts')
const { library } = await import('#renderer/data/library.ts')
const { refreshLibrary } = await import('#renderer/data/library-cache.ts')
const { Meetings } = await import('./meetings.tsx')
const { closeMeeting, openMeeting } = await import('./open-meeting.ts')

test('leads back to the row of the meeting that was open', async () => {
  await page.viewport(1280, 840)
  app().go({ section: 'meetings' })
  mount(<Meetings references={{ has: () => false, toggle() {} }} />)
  const row = page.getByRole('button', { name: /^Support, one month in/ })
  await userEvent.click(row)
  await userEvent.click(page.getByRole('button', { name: 'Back to meetings' }))
  await expect.element(row).toHaveFocus()
})

test('leads back to the list from a meeting that was deleted elsewhere', async () => {
  await page.viewport(1280, 840)
  app().go({ section: 'meetings' })
  mount(<Meetings references={{ has: () => false, toggle() {} }} />)
  await userEvent.click(page.getByRole('button', { name: /^Catch-up with Kenji/ }))
  await expect.element(page.getByRole('textbox', { name: 'Meeting notes' })).toBeVisible()
  const id = app().get().meetingTarget?.id ?? ''
  await app().account.api(`/meetings/${id}`, 'DELETE')
  await refreshLibrary(library.meeting(id))
  await expect.element(page.getByRole('button', { name: /^Launch plan/ })).toBeVisible()
})

test('leads a phone back to the actions when one of them opened the meeting', async () => {
  await page.viewport(390, 844)
  for (const [actionId, section] of [
    ['an action', 'action-items'],
    [undefined, 'meetings'],
  ]) {
    app().go({ section: 'action-items' })
    openMeeting('a meeting', actionId)
    await expect.poll(() => app().get().meetingTarget?.id).toBe('a meeting')
    closeMeeting()
    await expect.poll(() => app().get()).toMatchObject({ section, meetingTarget: null })
  }
})
