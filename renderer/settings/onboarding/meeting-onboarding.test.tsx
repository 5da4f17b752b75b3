import { expect, test } from 'vitest'
import { page, userEvent } from 'vitest/browser'
import '#renderer/styles/layers.css'
import { mount } from '#renderer/mount.test-support.ts'
import { showPhone } from '#renderer/phone.test-support.ts'
import { startAccount } from '#renderer/workspace.test-support.ts'
import { MeetingOnboarding } from './meeting-onboarding.tsx'

test('on a phone the next step slides in with the focus on its answer, and nothing else moves', async () => {
  await showPhone()
  const { account, answers } = startAccount()
  const record = { completed: false, step: 'capture' }
  answers['GET /meeting-onboarding'] = record
  answers['GET /recording-preferences'] = {}
  answers['PATCH /meeting-onboarding'] = (change: object) => ({ ...record, ...change })
  const surroundings = { where: 'phone', api: account.api } as const
  const { place } = mount(
    <MeetingOnboarding owner="ada" onDone={async () => {}} surroundings={surroundings} />,
  )
  place.style.height = '100vh'
  await page.getByRole('radio', { name: /^Record bot-free/ }).click()
  await userEvent.keyboard('{Enter}')
  await expect.element(page.getByRole('radio', { name: /^Yes, auto-record/ })).toHaveFocus()
  expect(page.getByRole('main').element().scrollLeft).toBe(0)
  await userEvent.keyboard('{ArrowDown}{Enter}')
  await expect.element(page.getByRole('heading', { name: 'Connect your calendar' })).toHaveFocus()
  await expect.element(page.getByText(/^Let Tandelo improve your meeting notes/)).toBeVisible()
})
