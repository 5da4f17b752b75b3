/*
 * Tests an app's triggers against a test service, from adding one to recovering after a failed
 * read. All tests share one sign-in and one list of accounts, both set up before the first. What a
 * test saves may therefore still be there for the next, and the first removes the trigger that it
 * adds.
 */
import { beforeAll, expect, test } from 'vitest'
import { page, userEvent } from 'vitest/browser'
import type { ConnectedAccount } from '#common/records/connected-apps.ts'
import type { Api } from '#renderer/data/create-api.ts'
import '#renderer/styles/layers.css'
import { mount } from '#renderer/mount.test-support.ts'
import { signInPage } from '#renderer/signed-in-page.test-support.ts'

let service: Awaited<ReturnType<typeof signInPage>>['service']
let api: Api
let accounts: ConnectedAccount[]
/**
 * Only its type is named here. The module itself is imported after the sign-in, so that nothing it
 * loads runs before the page has an account.
 */
let ConnectorTriggers: typeof import('./connector-triggers.tsx').ConnectorTriggers

beforeAll(async () => {
  await page.viewport(1000, 700)
  ;({ service } = await signInPage({ account: 'lively', botPace: 0 }))
  ;({ api } = (await import('#renderer/data/account.ts')).account())
  accounts = (await api<{ items: ConnectedAccount[] }>('/accounts')).items
  ;({ ConnectorTriggers } = await import('./connector-triggers.tsx'))
})

/**
 * By default a role's name also matches as part of a longer one; exact rules that out.
 */
const button = (name: string) => page.getByRole('button', { name, exact: true })
const accountsOf = (slug: string) => accounts.filter(({ service_slug }) => service_slug === slug)

test('a calendar’s changes reach the bots that are chosen, and no others', async () => {
  mount(
    <ConnectorTriggers
      slug="googlecalendar"
      accounts={accountsOf('googlecalendar')}
      accountsLoading={false}
      accountBusy={false}
    />,
  )
  await userEvent.click(button('Add Calendar Change trigger'))
  await userEvent.click(page.getByRole('menuitem', { name: 'Nora' }))
  await expect.element(page.getByText('Enabled')).toBeVisible()
  await userEvent.click(button('Choose AI teammates to notify'))
  // Before there was a trigger, the items were plain menuitems that add one bot. Now several can
  // be chosen, so they are checkboxes.
  await userEvent.click(page.getByRole('menuitemcheckbox', { name: 'Scout' }))
  await expect.element(page.getByRole('menuitemcheckbox', { name: 'Scout' })).toBeChecked()
  await expect.element(page.getByText('Enabled')).toBeVisible()
  // The menu for several bots stays open after a choice, so it is closed before the next button is
  // used.
  await userEvent.keyboard('{Escape}')
  await userEvent.click(button('Manage trigger'))
  await userEvent.click(button('Remove trigger'))
  // The add button is back, and the last test looks for the same one.
  await expect.element(button('Add Calendar Change trigger')).toBeVisible()
})

test('a job leads to the trigger of one account among several, each time that it is asked', async () => {
  const [mail] = accountsOf('gmail')
  if (!mail) throw new Error('No mail account is connected.')
  // A copy under another id makes two accounts, and with more than one, each has its rows in a
  // group that can be folded.
  const second = { ...mail, id: 'second', user_info: { email: 'orders@example.com' } }
  // Each call builds a new destination object, which is what leads to the row again.
  const show = (time: number) => (
    <>
      <button type="button">Elsewhere</button>
      <ConnectorTriggers
        slug="gmail"
        accounts={[mail, second]}
        accountsLoading={false}
        accountBusy={false}
        destination={{ accountId: 'second', service: 'gmail', slug: 'gmail', time }}
      />
    </>
  )
  const { render } = mount(show(1))
  const row = page.getByRole('group', { name: 'New Emails · orders@example.com' })
  // Only the first account's group starts open, so a visible row in the second shows that the
  // destination opened it.
  await expect.element(row).toBeVisible()
  await expect.element(row).toHaveFocus()
  // Takes the focus away, so that finding it on the row again proves the second render moved it.
  await userEvent.click(page.getByText('Elsewhere'))
  render(show(2))
  await expect.element(row).toHaveFocus()
})

test('triggers that can’t be read say so and can’t be changed until they are read again', async () => {
  // Set up before the mount, which sends the request. The retry below gets an ordinary answer.
  await service.next('GET /triggers', { status: 503, body: { detail: 'Out of order' } })
  mount(
    <ConnectorTriggers
      slug="googlecalendar"
      accounts={accountsOf('googlecalendar')}
      accountsLoading={false}
      accountBusy={false}
    />,
  )
  await expect.element(page.getByRole('alert')).toMatchTextContent('Out of order')
  // An error in the routing state makes the rows unavailable, since what is saved there isn't
  // known.
  await expect.element(button('Add Calendar Change trigger')).toBeDisabled()
  await userEvent.click(button('Try again'))
  await expect.element(button('Add Calendar Change trigger')).toBeEnabled()
})
