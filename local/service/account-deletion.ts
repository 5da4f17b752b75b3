import type { ServiceContext } from './context.ts'
import type { Account } from './world.ts'

export const isBeingDeleted = (account: Account) => account.documents.has('/account/deletion')

/** Pauses the account at once and removes it a while later. Then its address may sign up again. */
export function deleteAccount({ world, closing, deletionSeconds = 20 }: ServiceContext, account: Account) {
  if (isBeingDeleted(account)) return
  const { id } = account.user
  account.documents.set('/account/deletion', { pending: true })
  world.announce(id, { type: 'account', entity: id })
  const timer = setTimeout(() => {
    world.announce(id, { type: 'account', operation: 'DELETE', entity: id })
    world.accounts.delete(id)
  }, deletionSeconds * 1000)
  closing.addEventListener('abort', () => clearTimeout(timer))
}
