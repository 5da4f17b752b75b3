import type { ServiceOptions } from '#local/service/contract.ts'
import { startService } from './service.test-support.ts'

/**
 * Signs the page's own client in to a service of its own. Whatever uses that client has to be imported afterwards,
 * with `await import(…)`.
 */
export async function signInPage(options?: ServiceOptions, email = 'ada@example.com') {
  const service = await startService(options)
  const address = document.createElement('meta')
  address.name = 'tandelo-api'
  address.content = service.apiUrl
  document.head.append(address)

  const { initialize, supabase } = await import('./data/client.ts')
  await initialize()
  const { data, error } = await supabase().auth.setSession(await service.signIn(email))
  if (!data.user) throw error
  return { service, email, owner: data.user.id }
}
