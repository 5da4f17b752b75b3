import type { Account } from './account.ts'
import { supabase } from './client.ts'
import { timeLimits, within } from './time-limits.ts'

/** Saves the name that the user goes by. The name that was typed last may be saved when its owner has left. */
export async function saveAccountName(display_name: string, { signal }: Pick<Account, 'signal'>) {
  signal.throwIfAborted()
  const { data, error } = await supabase().auth.updateUser({ data: { display_name } })
  // A change without an answer may have arrived: a new session tells, and shows the name everywhere.
  const user = error ? await readUser() : data.user
  if (user?.user_metadata?.display_name !== display_name) throw error ?? new Error('The name was not taken')
}

function readUser() {
  const renewal = supabase().auth.refreshSession()
  return within(
    timeLimits.session,
    renewal.then(({ data }) => data.user),
    () => null,
  )
}
