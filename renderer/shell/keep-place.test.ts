/*
 * Plays several loads of one page against the same tab memory and checks where each opens.
 * loadPage() builds a new app, follows the link if there is one, and then has the bots load, which
 * is what keepPlace() waits for before it restores. The test is a chain: each load finds what the
 * one before has left, so its steps can't be reordered.
 */
import { expect, test } from 'vitest'
import { meetingTarget } from '#renderer/app/place.ts'
import { startWorkspace } from '#renderer/workspace.test-support.ts'
import { keepPlace } from './keep-place.ts'

/** The page after it was loaded; a link may have led somewhere before the account is there. */
async function loadPage(link = {}) {
  const { app, bots, end } = startWorkspace({ phone: true })
  keepPlace(app)
  app.go(link)
  await bots.refresh()
  return { app, end }
}

test('a page that is loaded anew opens where its user was, until they sign out', async () => {
  const first = await loadPage()
  expect(first.app.get().section).toBe('meetings')
  first.app.go({ section: 'team' })
  first.app.go({ section: 'bots', selected: 'rex', mobileChatReturn: 'team' })

  // This link names just a modal, so the kept section and bot still return beneath it.
  const { app } = await loadPage({ modal: 'plugins' })
  expect(app.get()).toMatchObject({ section: 'bots', selected: 'rex', modal: 'plugins' })
  app.back()
  expect(app.get().section).toBe('team')
  app.go({ section: 'meetings', meetingTarget: meetingTarget('launch') })

  // A link with a meeting of its own wins over the kept "launch".
  const linked = await loadPage({ section: 'meetings', meetingTarget: meetingTarget('budget') })
  expect(linked.app.get().meetingTarget?.id).toBe('budget')
  const messageTarget = { bot: 'rex', id: 'found' }
  linked.app.go({ section: 'bots', selected: 'rex', messageTarget })
  linked.app.openReference({ kind: 'meeting', id: 'launch' })

  const last = await loadPage()
  expect(last.app.get()).toMatchObject({ meetingTarget: { id: 'launch' }, modal: null })
  last.app.leaveByBack(() => {})
  expect(last.app.get()).toMatchObject({ section: 'bots', selected: 'rex', messageTarget })
  last.app.open({ modal: 'plugins', appsFromSettings: true })
  expect((await loadPage()).app.get()).toMatchObject({ modal: 'plugins', appsFromSettings: true })
  // Ending the account makes keepPlace() forget the place, so the next load opens on the default
  // section.
  last.end()
  expect((await loadPage()).app.get()).toMatchObject({ section: 'meetings', meetingTarget: null })
})
