import type { Account } from './account.ts'
import { supabase } from './client.ts'
import { timeLimits, within } from './time-limits.ts'

/** Saves the name that the user goes by. The name that was typed last may be saved when its owner has left. */
export async function saveAccountName(display_name: string, { signal }: Pick<Account, 'signal'>) {
  signal.throwIfAborted()
  const { error } = await supabase().auth.updateUser({ data: { display_name } })
  if (error && !(await isNamed(display_name))) throw error
}

/** A change without an answer may have arrived: a new session tells, and shows the name everywhere. */
async function isNamed(name: string) {
  const renewal = supabase().auth.refreshSession()
  const user = await within(
    timeLimits.session,
    renewal.then(({ data }) => data.user),
    () => null,
  )
  return user?.user_metadata.display_name === name
}
