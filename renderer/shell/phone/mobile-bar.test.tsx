/*
 * Opens and closes the phone's composer over two meetings and follows the library's draft in the
 * store. A link that was only put there by opening gives way to the next meeting's link, while a
 * text that the user has changed is kept whole.
 */
import { beforeAll, expect, test } from 'vitest'
import { page, userEvent } from 'vitest/browser'
import { app } from '#renderer/app/app.ts'
import { conversations } from '#renderer/conversations/conversations.ts'
import { mount } from '#renderer/mount.test-support.ts'
import { showPhone } from '#renderer/phone.test-support.ts'
import { MobileBar } from './mobile-bar.tsx'

beforeAll(showPhone)

test('the composer asks about the open meeting, not about one where it was only opened', async () => {
  app().go({ section: 'meetings' })
  conversations().setDraft('library', 'Call Tom')
  mount(<MobileBar />)

  const draft = () => conversations().get().drafts.library
  // The meeting is set before the tap, since the link is made from the one that is open at that
  // moment. Its id equals its title, so Plan gives `[Plan](meeting:Plan)`.
  const open = (title: string) => {
    app().set({ activeMeeting: { kind: 'meeting', id: title, title, source: '' } })
    return userEvent.click(page.getByRole('button', { name: 'Show composer' }))
  }
  const close = () => userEvent.click(page.getByRole('button', { name: 'Hide composer' }))

  await open('Plan')
  expect(draft()).toBe('Call Tom\n\n[Plan](meeting:Plan)')
  await close()
  await open('Review')
  expect(draft()).toBe('Call Tom\n\n[Review](meeting:Review)')
  const written = 'Call Tom today\n\n[Review](meeting:Review)'
  // An edit of the words before the link is enough to make the whole draft the user's own, link
  // included.
  conversations().setDraft('library', written)
  await close()
  expect(draft()).toBe(written)
})
