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

  /** Opens and closes the composer in a meeting. */
  async function look(title: string) {
    app().set({ activeMeeting: { kind: 'meeting', id: title, title, source: '' } })
    await userEvent.click(page.getByRole('button', { name: 'Show composer' }))
    const { library } = conversations().get().drafts
    await userEvent.click(page.getByRole('button', { name: 'Hide composer' }))
    return library
  }
  expect(await look('Plan')).toBe('Call Tom\n\n[Plan](meeting:Plan)')
  expect(await look('Review')).toBe('Call Tom\n\n[Review](meeting:Review)')
})
