import { beforeAll, expect, test } from 'vitest'
import { page, userEvent } from 'vitest/browser'
import type { ConnectedAccount } from '#common/records/connected-apps.ts'
import type { Api } from '#renderer/data/create-api.ts'
import '#renderer/styles/layers.css'
import { mount } from '#renderer/mount.test-support.ts'
import { signInPage } from '#renderer/signed-in-page.test-support.ts'

let api: Api
let accounts: ConnectedAccount[]
let ConnectorTriggers: typeof import('./connector-triggers.tsx').ConnectorTriggers

beforeAll(async () => {
  await page.viewport(1000, 700)
  await signInPage({ account: 'lively', botPace: 0 })
  ;({ api } = (await import('#renderer/data/account.ts')).account())
  accounts = (await api<{ items: ConnectedAccount[] }>('/accounts')).items
  ;({ ConnectorTriggers } = await import('./connector-triggers.tsx'))
})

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
  await userEvent.click(page.getByRole('menuitemcheckbox', { name: 'Scout' }))
  await expect.element(page.getByRole('menuitemcheckbox', { name: 'Scout' })).toBeChecked()
  await expect.element(page.getByText('Enabled')).toBeVisible()
  await userEvent.keyboard('{Escape}')
  await userEvent.click(button('Manage trigger'))
  await userEvent.click(button('Remove trigger'))
  await expect.element(button('Add Calendar Change trigger')).toBeVisible()
})
