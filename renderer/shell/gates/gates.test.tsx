/*
 * Checks in a browser that the gates are asked in a fixed order. The one test signs in, waits
 * until the app is open, then closes gate after gate from the innermost outwards without opening
 * any again, so each new screen has to win over those closed before it.
 */
import { expect, test } from 'vitest'
import { page } from 'vitest/browser'
import { mount } from '#renderer/mount.test-support.ts'
import { signInPage } from '#renderer/signed-in-page.test-support.ts'

test('every gate hides those behind it, and the last one opens the app', async () => {
  const { service } = await signInPage()
  // Loaded after signInPage(), since account-gates.tsx asks for a stored session as soon as it is
  // evaluated.
  const { bots } = await import('#renderer/data/bots.ts')
  const { supabase } = await import('#renderer/data/client.ts')
  const { firstRun } = await import('../first-run.ts')
  const { startStore } = await import('../start.ts')
  const { Gates } = await import('./gates.tsx')
  // The page reads the account anew once its live feed has joined, which opens gates.
  await service.next('GET /websocket', { hold: true })
  mount(<Gates />)
  // This button is behind the last gate, so all of them are open before the first is closed.
  await expect.element(page.getByRole('button', { name: /^Search/ })).toBeVisible()

  await service.next('GET /account/provisioning', { body: { status: 'running' } }, 100)
  const loading = page.getByRole('status', { name: 'Loading workspace' })
  // From the last gate to the first: each closes before one that is closed already.
  const gates: [() => unknown, typeof loading][] = [
    [
      () => firstRun().store.setState({ setupReady: false }),
      page.getByRole('status', { name: 'Setting up workspace' }),
    ],
    [() => bots().store.setState({ isReady: false }), loading],
    [
      () => firstRun().store.setState({ deletionPending: true }),
      page.getByRole('heading', { name: 'Deleting…' }),
    ],
    [
      () => supabase().auth.signOut({ scope: 'local' }),
      page.getByRole('heading', { name: 'Continue to Tandelo' }),
    ],
    [() => startStore.setState({ ready: false }), loading],
    [
      () => startStore.setState({ error: new Error('Backend is not ready') }),
      page.getByText('Backend is not ready'),
    ],
  ]
  // For example, isReady is still false when deletionPending is set, yet the deletion screen
  // shows, as Workspace asks for that first.
  for (const [close, screen] of gates) {
    await close()
    await expect.element(screen).toBeVisible()
    // A second main would mean that a screen from behind the gate is still mounted.
    expect(page.getByRole('main').elements()).toHaveLength(1)
  }
})
