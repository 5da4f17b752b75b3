/*
 * Takes one web user through the life of a connected app: a bot asks for it, a second account
 * joins, a tool is forbidden, a trigger wakes a bot, and all is removed. The steps act on the
 * page, and the outcome is read from the service's own state, so a page that merely looks right
 * doesn't pass. Faults are armed with `service.next` before the press that should meet them. All
 * steps share one page and one account, so their order matters.
 */
import type { Page } from 'playwright-core'
import { expect, test } from 'vitest'
import { accountsOf } from '#local/service/application-api/connected-accounts.ts'
import { triggersOf } from '#local/service/application-api/triggers.ts'
import { signIn, startWebApp } from './open-page.ts'

const email = 'mira@example.com'

/** Presses what leads to the other service’s page, and lets Tandelo in there. */
async function allow(page: Page, press: () => Promise<void>) {
  // The wait for the popup starts before the press, since a popup that opened earlier would be
  // missed.
  const [authorization] = await Promise.all([page.waitForEvent('popup'), press()])
  await authorization.getByRole('button', { name: 'Allow' }).click()
  await authorization.getByText('is connected').waitFor()
  await authorization.close()
}

test('a bot’s user connects apps, decides what bots may do there, and takes everything back', async () => {
  const { service, openPage } = await startWebApp({ botPace: 0 })
  const page = await openPage()
  await signIn(page, service)
  const account = service.world.accountOf(email)
  // A function, because it must read the accounts anew at each check. Accounts with another status
  // than ACTIVE don't count.
  const emailsOf = (slug: string) =>
    accountsOf(account)
      .filter(({ service_slug, status }) => service_slug === slug && status === 'ACTIVE')
      .map(({ user_info }) => user_info?.email)

  // A bot asks for an app. The first request for it is lost.
  await page.getByRole('button', { name: /^Otto/ }).click()
  await page.getByRole('textbox', { name: /^Message Otto/ }).fill('What is late in Linear?')
  await page.keyboard.press('Enter')
  const card = page.getByRole('region', { name: 'Connect Linear' })
  await card.getByRole('button', { name: 'Authorize' }).click()
  const consent = page.getByRole('dialog', { name: 'Connect to Linear' })
  // The first Continue meets the 503 and shows the alert. The second one, in the same dialog, gets
  // through and opens the popup.
  service.next('POST /plugins/:slug/connect', { status: 503 })
  await consent.getByRole('button', { name: 'Continue' }).click()
  await consent.getByRole('alert').waitFor()
  await allow(page, () => consent.getByRole('button', { name: 'Continue' }).click())
  await card.getByText('Added').waitFor()
  await page.getByRole('region', { name: 'Conversation transcript' }).getByText('I’ve been through').waitFor()

  // A second account, and a tool that bots may not use.
  await page.getByRole('button', { name: 'Connect apps' }).click()
  const apps = page.getByRole('dialog', { name: 'Apps' })
  await apps.getByRole('searchbox', { name: 'Search apps' }).fill('lin')
  await apps.getByRole('button', { name: 'Open Linear' }).click()
  await allow(page, () => apps.getByRole('button', { name: 'Add another account' }).click())
  // `nth` counts from zero, so this waits for the second Manage button. The check after it reads
  // the service once, without retrying.
  await apps
    .getByRole('button', { name: /^Manage/ })
    .nth(1)
    .waitFor()
  expect(emailsOf('linear')).toEqual([email, 'mira.team@example.com'])
  // Escape takes back one thing at a time, not the whole dialog.
  const manage = apps.getByRole('button', { name: /^Manage/ }).first()
  await manage.press('Enter')
  await manage.press('Escape')
  expect(await manage.getAttribute('aria-expanded')).toBe('false')
  service.next('PATCH /settings', { drop: 'answer' })
  const tool = apps.getByRole('switch', { name: /LINEAR_DELETE/ })
  await tool.click()
  await expect.poll(() => tool.getAttribute('aria-checked')).toBe('false')
  // The poll above proves only what the switch shows. This proves that the service stored the
  // change, although its answer was dropped.
  expect(account.documents.get('/settings')).toMatchObject({ disabled_tools: ['LINEAR_DELETE'] })

  // The answer to a removal is lost, though the account is gone.
  service.next('DELETE /accounts/:id', { drop: 'answer' })
  await apps.getByRole('button', { name: 'Uninstall' }).click()
  await apps.getByText('Removed Linear').waitFor()
  expect(emailsOf('linear')).toEqual([])

  // Another one from the catalogue, whose mail wakes a bot.
  await apps.getByRole('button', { name: 'All apps' }).click()
  await apps.getByRole('button', { name: 'Clear search' }).click()
  await allow(page, () => apps.getByRole('button', { name: 'Add Outlook', exact: true }).click())
  await apps.getByRole('button', { name: 'Open Outlook', exact: true }).click()
  await apps.getByRole('button', { name: /Add New Email trigger/ }).click()
  await page.getByRole('menuitem', { name: 'Otto' }).click()
  await apps.getByText('Enabled').waitFor()
  // Inside the filter `service` is the trigger's own field and hides the test's service.
  expect(triggersOf(account).filter(({ service }) => service === 'outlook')).toMatchObject([
    { enabled: true },
  ])
  await apps.getByRole('button', { name: 'Uninstall' }).click()
  await apps.getByText('Removed Outlook').waitFor()
  // Removing the app must take its triggers along, not just its accounts.
  expect(triggersOf(account).filter(({ service }) => service === 'outlook')).toEqual([])
  expect(emailsOf('outlook')).toEqual([])
})
