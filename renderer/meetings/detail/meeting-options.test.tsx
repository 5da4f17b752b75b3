/*
 * Clicks the opener of the meeting menu twice and counts the menus in the document after each
 * click.
 */
import { expect, test } from 'vitest'
import { page, userEvent } from 'vitest/browser'
import { mount } from '#renderer/mount.test-support.ts'
import { MeetingOptions } from './meeting-options.tsx'

test('the menu closes by its button, too', async () => {
  mount(<MeetingOptions meeting={{ id: 'plan', title: 'Launch plan' }} />)
  const menus = () => document.querySelectorAll('[role="menu"]').length
  const button = page.getByRole('button', { name: 'Meeting options' })
  await userEvent.click(button)
  expect(menus()).toBe(1)
  // The button lies within the area that doesn't count as outside. Were the press to close the
  // menu first, this click would open it again.
  await userEvent.click(button)
  expect(menus()).toBe(0)
})
