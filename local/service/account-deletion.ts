import type { ServiceContext } from './context.ts'
import type { Account } from './world.ts'

/** How long it takes until everything of a deleted account is gone. */
const deletionTime = 20_000

export const isBeingDeleted = (account: Account) => account.documents.has('/account/deletion')

/** Pauses the account at once and removes it a while later. Then its address may sign up again. */
export function deleteAccount({ world, closing }: ServiceContext, account: Account) {
  if (isBeingDeleted(account)) return
  const { id } = account.user
  account.documents.set('/account/deletion', { pending: true })
  world.announce(id, { type: 'account', entity: id })
  const timer = setTimeout(() => {
    world.announce(id, { type: 'account', operation: 'DELETE', entity: id })
    world.accounts.delete(id)
  }, deletionTime)
  closing.addEventListener('abort', () => clearTimeout(timer))
}
