import { randomUUID } from 'node:crypto'
import { setTimeout as wait } from 'node:timers/promises'
import { makeBot } from './application-api/bots.ts'
import type { ServiceContext } from './context.ts'
import type { Account } from './world.ts'

type Provisioning = { status: 'running' | 'failed' | 'ready'; bot_id?: string; error?: string }

const path = '/account/provisioning'
/** In milliseconds, at the bots' usual pace: long enough to be seen. */
const setUpTime = 8_000

/** Addresses that begin with "new" belong to people who sign in for the first time in their lives. */
export const isNewUser = ({ user }: Account) => user.email.startsWith('new')

/** For addresses such as "new-fails@example.com" the first set-up doesn't work out. */
const failsAtFirst = ({ user }: Account) => /^new\W*fail/.test(user.email)

/** Makes the user's first bot, as the hosted set-up does, once. */
export function setUpWorkspace(account: Account) {
  if (account.bots.length === 0) {
    const { created_at } = account.user
    account.bots.push(
      makeBot({
        id: randomUUID(),
        name: 'Tandelo',
        label: 'Your first teammate',
        color: '#a68bfa',
        created_at,
      }),
    )
  }
  return settle(account, { status: 'ready', bot_id: account.bots[0]?.id })
}

function settle(account: Account, provisioning: Provisioning) {
  account.documents.set(path, provisioning)
  return provisioning
}

/** Begins to set up the workspace unless that has been done or is being done. A new user's takes a moment. */
export function provision(context: ServiceContext, account: Account, { retries = false } = {}): Provisioning {
  const known = account.documents.get(path) as Provisioning | undefined
  if (known && !(retries && known.status === 'failed')) return known
  if (!isNewUser(account)) return setUpWorkspace(account)
  void finishLater(context, account, !known && failsAtFirst(account))
  return settle(account, { status: 'running' })
}

async function finishLater(
  { world, botPace = 1, closing }: ServiceContext,
  account: Account,
  fails: boolean,
) {
  await wait(setUpTime * botPace, undefined, { signal: closing }).catch(() => {})
  if (closing.aborted) return
  if (fails) settle(account, { status: 'failed', error: 'Your workspace could not be set up.' })
  else {
    const { bot_id = '' } = setUpWorkspace(account)
    world.announce(account.user.id, { type: 'bots', entity: bot_id, bot: bot_id })
  }
  world.announce(account.user.id, { type: 'provisioning', entity: account.user.id })
}
