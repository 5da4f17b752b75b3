import type { Account } from './account.ts'
import { supabase } from './client.ts'

/** Saves the name that the user goes by. The name that was typed last may be saved when its owner has left. */
export async function saveAccountName(display_name: string, { signal }: Pick<Account, 'signal'>) {
  signal.throwIfAborted()
  const { error } = await supabase().auth.updateUser({ data: { display_name } })
  if (error) throw error
}
