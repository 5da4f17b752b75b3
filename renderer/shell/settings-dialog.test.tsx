/*
 * Drives the settings dialog as a user would, against a test service whose next answer can be
 * failed, held back or replaced. The tests check both sides: what the dialog and the page show,
 * and what the service was sent. A change shows before it is confirmed, so most of them are about
 * what happens when the answer is bad, late or lost.
 */
import { expect, test } from 'vitest'
import { page, userEvent } from 'vitest/browser'
import { returnFocusAfterWork } from '#renderer/kit/return-focus-after-work.ts'
import { Toaster } from '#renderer/kit/toaster.tsx'
import { mount } from '#renderer/mount.test-support.ts'
import { signInPage } from '#renderer/signed-in-page.test-support.ts'

/**
 * The dialog is imported only after the page is signed in, and followAccounts runs before any test
 * mounts it.
 */
const { service } = await signInPage()
const { SettingsDialog } = await import('./settings-dialog.tsx')
const { followAccounts } = await import('./follow-account.ts')
followAccounts()

/**
 * Polled by its user, since a request may reach the service's log later than the page shows the
 * change.
 */
const lastChange = async () => (await service.requests()).findLast(({ method }) => method === 'PATCH')?.body

returnFocusAfterWork()

/**
 * Waits for the focus and for an enabled button, so that no test acts too early. Returns unmount,
 * with which a test can close the dialog while a request is still open.
 */
async function openSettings() {
  await page.viewport(1280, 800)
  const { unmount } = mount(<SettingsDialog />)
  await expect.element(page.getByRole('dialog', { name: 'Settings' })).toHaveFocus()
  await expect.element(page.getByRole('button', { name: /^Appearance/ })).toBeEnabled()
  return unmount
}

const theme = () => document.documentElement.dataset.theme

test('settings are changed by keyboard alone, and what fails is told and taken back', async () => {
  await openSettings()
  const appearance = page.getByRole('button', { name: /^Appearance/ })
  appearance.element().focus()
  // Enter opens the list, the arrows move in it and the second Enter chooses.
  await userEvent.keyboard('{Enter}{ArrowDown}{ArrowDown}{ArrowDown}{Enter}')
  await expect.element(appearance).toHaveAccessibleName('Appearance, Dark')
  expect(theme()).toBe('dark')
  await expect.element(appearance).toHaveFocus()

  // Applies to the next such request only, so the Retry below gets through.
  await service.next('PATCH /settings', { status: 503, body: { detail: 'Back in a minute.' } })
  await userEvent.keyboard('{Enter}{ArrowUp}{Enter}')
  await expect.element(page.getByRole('alert')).toHaveTextContent('Back in a minute.')
  // The failed choice of Light is taken back; Dark was the last that the service took.
  expect(theme()).toBe('dark')
  await page.getByRole('button', { name: 'Retry' }).click()
  await expect.element(appearance).toHaveAccessibleName('Appearance, Light')
  await expect.element(page.getByRole('alert')).not.toBeInTheDocument()

  await page.getByRole('button', { name: /^Timezone/ }).click()
  // Escape closes only the list of time zones, not the dialog around it, and the button has the
  // focus again for the Enter that follows.
  await userEvent.keyboard('new york{Escape}')
  await expect.element(page.getByRole('dialog', { name: 'Settings' })).toBeVisible()
  await userEvent.keyboard('{Enter}new york{Enter}')
  await expect.element(page.getByRole('button', { name: 'Timezone, America/New York' })).toBeVisible()
  // The button shows the name with a space, but the service gets the zone's real id with its
  // underscore, and the mode becomes manual along with it.
  await expect.poll(lastChange).toEqual({ timezone: 'America/New_York', timezone_mode: 'manual' })
})

test('a change that fails only after the settings were closed is offered again', async () => {
  mount(<Toaster />)
  const close = await openSettings()
  const before = theme()
  // Held back, the failure arrives only after the dialog is gone.
  await service.next('PATCH /settings', { hold: true, status: 503 })
  await page.getByRole('button', { name: /^Appearance/ }).click()
  await page.getByRole('option', { name: 'Dark' }).click()
  // The theme changes before the service has answered.
  await expect.poll(theme).toBe('dark')
  close()
  await service.release()
  await expect.poll(theme).toBe(before)
  // With the dialog unmounted, the Toaster mounted at the start is what can still offer the retry.
  const retry = page.getByRole('button', { name: 'Retry' })
  await expect.element(retry).toBeInTheDocument()
  // A busy computer takes longer to use the mouse than the toast stays.
  ;(retry.element() as HTMLElement).click()
  await expect.poll(theme).toBe('dark')
})

test('a time zone that only a newer device knows stays chosen, and another can be chosen', async () => {
  const { requestApi } = await import('#renderer/data/client.ts')
  // Written straight to the service, as the dialog's own list wouldn't offer this zone.
  await requestApi('/settings', 'PATCH', { timezone: 'Moon/Sea_of_Rains', timezone_mode: 'manual' })
  await openSettings()
  await page.getByRole('button', { name: 'Timezone, Moon/Sea of Rains' }).click()
  await userEvent.keyboard('new york{Enter}')
  await expect.element(page.getByRole('button', { name: 'Timezone, America/New York' })).toBeVisible()
})

test('how meetings are recorded shows what the service has taken, and what another device changes', async () => {
  await openSettings()
  await page.getByRole('button', { name: 'Meetings' }).click()
  const joins = page.getByRole('radio', { name: 'Tandelo joins' })
  await expect.element(joins).toBeChecked()
  // The answer gets lost on the way, yet the choice has to show as taken, and without an alert.
  await service.next('PATCH /recording-preferences', { drop: 'answer' })
  await page.getByRole('radio', { name: 'Bot-free' }).click()
  await expect.element(page.getByRole('radio', { name: 'Bot-free' })).toBeChecked()
  await expect.element(page.getByRole('alert')).not.toBeInTheDocument()

  // An answer that lacks the preferences counts as failed: the error is told and the earlier
  // choice stays checked.
  await service.next('PATCH /recording-preferences', { body: {} })
  await joins.click()
  await expect.element(page.getByRole('alert')).toHaveTextContent('Something went wrong. Please try again.')
  await expect.element(page.getByRole('radio', { name: 'Bot-free' })).toBeChecked()

  const { requestApi } = await import('#renderer/data/client.ts')
  // Sent past the dialog, as another device would do it; the open dialog has to follow without
  // being opened again.
  await requestApi('/recording-preferences', 'PATCH', { auto_record: false })
  await expect.element(page.getByRole('switch', { name: 'Auto-record meetings' })).not.toBeChecked()
})
