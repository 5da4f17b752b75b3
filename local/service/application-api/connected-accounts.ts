import type { ConnectedAccount } from '#common/records/connected-apps.ts'
import type { Account } from '../world.ts'
import { documentOf } from './requests.ts'

/** The accounts at outside apps that a user has connected or has begun to. */
export const accountsOf = (account: Account) => documentOf<ConnectedAccount[]>(account, '/accounts', () => [])

/** The first that bots can use. */
export const activeAccountOf = (account: Account, slug: string) =>
  accountsOf(account).find(({ service_slug, status }) => service_slug === slug && status === 'ACTIVE')
