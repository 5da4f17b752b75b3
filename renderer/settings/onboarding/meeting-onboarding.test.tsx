/*
 * Mounts the whole onboarding in a real browser, because focus, scrolling and history are what is
 * tested here. `begin` starts it at the first step with a service that confirms every change.
 */
import { expect, test } from 'vitest'
import { page, userEvent } from 'vitest/browser'
import '#renderer/styles/layers.css'
import { mount } from '#renderer/mount.test-support.ts'
import { showPhone } from '#renderer/phone.test-support.ts'
import { startAccount } from '#renderer/workspace.test-support.ts'
import { MeetingOnboarding } from './meeting-onboarding.tsx'

/** At the first step, for a user whose steps the service keeps. */
function begin(where: 'phone' | 'browser') {
  const { account, answers } = startAccount()
  // Stays as it is: each PATCH is answered with this start plus its own change.
  const record = { completed: false, step: 'capture' }
  answers['GET /meeting-onboarding'] = record
  answers['GET /recording-preferences'] = {}
  answers['PATCH /meeting-onboarding'] = (change: object) => ({ ...record, ...change })
  const surroundings = { where, api: account.api }
  const { place } = mount(
    <MeetingOnboarding owner="ada" onDone={async () => {}} surroundings={surroundings} />,
  )
  place.style.height = '100vh'
}

test('on a phone the next step slides in with the focus on its answer, and nothing else moves', async () => {
  await showPhone()
  begin('phone')
  await page.getByRole('radio', { name: /^Record bot-free/ }).click()
  await userEvent.keyboard('{Enter}')
  await expect.element(page.getByRole('radio', { name: /^Yes, auto-record/ })).toHaveFocus()
  // A browser scrolls whatever gets the focus into view, which could push the page sideways while
  // the step slides in.
  expect(page.getByRole('main').element().scrollLeft).toBe(0)
  // The arrow leaves “Yes”, and the lead of the calendar step goes by that choice.
  await userEvent.keyboard('{ArrowDown}{Enter}')
  await expect.element(page.getByRole('heading', { name: 'Connect your calendar' })).toHaveFocus()
  await expect.element(page.getByText(/^Let Tandelo improve your meeting notes/)).toBeVisible()
})

test('the browser’s Back leads to the step before', async () => {
  begin('browser')
  const next = page.getByRole('button', { name: 'Continue' })
  await page.getByRole('radio', { name: /^Tandelo joins/ }).click()
  await next.click()
  await expect.element(page.getByRole('radio', { name: /^Yes, auto-record/ })).toHaveFocus()
  await next.click()
  await expect.element(page.getByRole('heading', { name: 'Connect your calendar' })).toHaveFocus()
  // Two steps on make two screens. Going back before the second is in the history would skip a
  // step.
  await expect.poll(() => history.state?.screens).toBe(2)
  history.back()
  await expect.element(page.getByRole('radio', { name: /^Yes, auto-record/ })).toBeVisible()
  // The method chosen at the start has to survive the way back.
  history.back()
  await expect.element(page.getByRole('radio', { name: /^Tandelo joins/ })).toBeChecked()
})
