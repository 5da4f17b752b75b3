/*
 * Runs the app page against scripted answers, keyed by method and path, and checks what its store
 * holds after requests fail, follow each other or lose their answer. Each test opens a page with
 * three accounts and one blocked tool, then swaps single answers to set up the next case. Steps
 * within a test build on what the ones before left behind, so their order matters.
 */
import { expect, test, vi } from 'vitest'
import type { Plugin } from '#common/records/connected-apps.ts'
import { startAccount } from '#renderer/workspace.test-support.ts'
import { createAppPage } from './app-page.ts'

const linear: Plugin = {
  slug: 'linear',
  name: 'Linear',
  description: '',
  is_connected: true,
  is_no_auth: false,
}
const accountsOf = (...ids: string[]) => ({
  items: ids.map((id) => ({ id, status: 'ACTIVE', service_slug: 'linear' })),
})

async function open(plugin = linear) {
  const { account, answers, countOf } = startAccount()
  const told = { onError: vi.fn(), showError: vi.fn(), onAccountsChanged: vi.fn(), onConnect: vi.fn() }
  const page = createAppPage({
    plugin,
    api: account.api,
    connectApp: async () => ({}),
    openExternal: async () => {},
    ...told,
  })
  /** What the service keeps, as other devices see it. */
  const settings = { disabled_tools: ['A'] }
  // A copy, so that a later change to these settings can't reach what the page has already stored.
  answers['GET /settings'] = () => structuredClone(settings)
  // Answers with the merged settings, because the page looks in the answer for proof that its edit
  // was kept.
  answers['PATCH /settings'] = (change: unknown) => ({ ...Object.assign(settings, change) })
  answers['GET /accounts'] = accountsOf('one', 'two', 'three')
  page.read()
  // read() returns nothing to wait for, so the end of the settings read is polled instead.
  await expect.poll(() => page.store.getState().settingsLoading).toBe(false)
  const shown = () => page.store.getState().accounts.map(({ id }) => id)
  return { page, answers, countOf, settings, shown, ...told }
}

test('a switch changes one tool and leaves what another device has blocked', async () => {
  const { page, answers, countOf, settings, onError } = await open()
  settings.disabled_tools = ['A', 'blocked elsewhere']
  // The three are queued, and each reads the settings afresh: B is appended, then C, then A is
  // taken out. Run side by side, the last to save would drop the edits of the others.
  await Promise.all([page.toggle('B', false), page.toggle('C', false), page.toggle('A', true)])
  expect(settings.disabled_tools).toEqual(['blocked elsewhere', 'B', 'C'])
  expect(page.store.getState().disabled).toEqual(settings.disabled_tools)

  // The change is stored and only the answer fails. The page reads the settings again, finds D in
  // them and reports nothing.
  answers['PATCH /settings'] = (change: unknown) => {
    Object.assign(settings, change)
    throw new Error('The answer was lost')
  }
  await page.toggle('D', false)
  expect(page.store.getState().disabled).toEqual(['blocked elsewhere', 'B', 'C', 'D'])
  expect(onError).not.toHaveBeenCalled()

  // An answer without the list counts as a failure. The second read still has D blocked, so the
  // switch goes back and the error is told.
  answers['PATCH /settings'] = {}
  await page.toggle('D', true)
  expect(page.store.getState().disabled).toEqual(settings.disabled_tools)
  expect(onError).toHaveBeenCalledOnce()
  onError.mockClear()

  // Without the current list there is nothing to build the change on, so no PATCH may go out: it
  // could wipe what other devices blocked.
  const before = countOf('PATCH /settings')
  answers['GET /settings'] = new Error('Out of order')
  await page.toggle('B', true)
  expect(onError).toHaveBeenCalledOnce()
  expect(countOf('PATCH /settings')).toBe(before)
})

test('service access opens what blocks this app and nothing else', async () => {
  const { page, settings } = await open({ ...linear, slug: 'microsoft-teams', skills: ['microsoft'] })
  // The microsoft- slug makes outlook count as well. Case and the mcp__composio__ prefix are
  // ignored, but an underscore must follow the name, so OUTLOOKS stays blocked.
  settings.disabled_tools = ['OUTLOOK_SEND', 'mcp__composio__MICROSOFT-TEAMS_CALL', 'LINEAR_READ', 'OUTLOOKS']
  await page.enableService()
  expect(settings.disabled_tools).toEqual(['LINEAR_READ', 'OUTLOOKS'])
})

test('a removal says what has really happened', async () => {
  const { page, answers, shown, showError, onAccountsChanged } = await open()
  // The delete fails and the list still has the account, so it is put back and the user is told
  // so.
  answers['DELETE /accounts/two'] = new Error('Out of order')
  await page.removeAccount('two')
  expect(shown()).toEqual(['one', 'two', 'three'])
  expect(showError).toHaveBeenCalledOnce()
  expect(onAccountsChanged).not.toHaveBeenCalled()

  // Now the list can't be read either. The account returns to the screen, but showError stays at
  // one call, as nobody knows whether the service kept it.
  answers['GET /accounts'] = new Error('Offline')
  await page.removeAccount('two')
  expect(shown()).toEqual(['one', 'two', 'three'])
  expect(showError).toHaveBeenCalledOnce()

  // Deleted, with the answer lost: a fresh list without the account counts as a removal.
  answers['DELETE /accounts/two'] = () => {
    answers['GET /accounts'] = accountsOf('one', 'three')
    throw new Error('The answer was lost')
  }
  await page.removeAccount('two')
  expect(shown()).toEqual(['one', 'three'])
  expect(showError).toHaveBeenCalledOnce()
  expect(onAccountsChanged).toHaveBeenCalledOnce()
})

test('removing an app stops at the first account that stays', async () => {
  const { page, answers, countOf, shown } = await open()
  answers['DELETE /accounts/one'] = () => {
    answers['GET /accounts'] = accountsOf('two', 'three')
  }
  // The list read after this failure still has "two", so the loop ends there and "three" is never
  // asked for.
  answers['DELETE /accounts/two'] = new Error('Out of order')
  await page.uninstall()
  expect(shown()).toEqual(['two', 'three'])
  expect(countOf('DELETE /accounts/three')).toBe(0)
  expect(page.store.getState()).toMatchObject({
    isRemoved: false,
    removingAccount: null,
    error: 'Out of order',
  })
})

test('what could not be read is asked for again, and its failure goes', async () => {
  const { page, answers, shown } = await open()
  const { store } = page
  const readTools = () => page.readTools(true)
  // Plays the part of the view: read() only raises toolsAttempt, and somebody else has to start
  // the reading. The comparison matters, as a subscriber is called for other changes of the store
  // too.
  store.subscribe(({ toolsAttempt }, before) => void (toolsAttempt > before.toolsAttempt && readTools()))
  answers['GET /accounts'] = new Error('Out of order')
  answers['GET /plugins/linear/tools?search='] = new Error('Out of order')
  page.read()
  // Started by hand, because read() raises the counter only once a failed read of the tools is on
  // record.
  readTools()
  await expect
    .poll(() => store.getState().unread)
    .toEqual({ accounts: 'Out of order', tools: 'Out of order' })
  // A failed read keeps the accounts that were already shown.
  expect(shown()).toEqual(['one', 'two', 'three'])

  answers['GET /accounts'] = accountsOf('two')
  answers['GET /plugins/linear/tools?search='] = [{ name: 'A' }]
  page.read()
  // The keys are still there with the value undefined, which toEqual treats as missing.
  await expect.poll(() => store.getState().unread).toEqual({})
  expect(shown()).toEqual(['two'])
  expect(store.getState().tools).toHaveLength(1)
})
