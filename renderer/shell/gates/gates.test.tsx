import { expect, test } from 'vitest'
import { page } from 'vitest/browser'
import type { AppState } from '#renderer/app/state.ts'
import { mount } from '#renderer/mount.test-support.ts'
import { signInPage } from '#renderer/signed-in-page.test-support.ts'

test('every gate hides those behind it, and the last one opens the app', async () => {
  const { service } = await signInPage()
  const { app } = await import('#renderer/shell/app.ts')
  const { Gates } = await import('./gates.tsx')
  mount(<Gates />)
  await expect.element(page.getByRole('button', { name: /^Search/ })).toBeVisible()

  await service.next('GET /account/provisioning', { body: { status: 'running' } }, 100)
  const loading = page.getByRole('status', { name: 'Loading workspace' })
  // From the last gate to the first: each closes before one that is closed already.
  const gates: [Partial<AppState>, typeof loading][] = [
    [{ setupReady: false }, page.getByRole('status', { name: 'Setting up workspace' })],
    [{ workspaceReady: false }, loading],
    [{ deletionPending: true }, page.getByRole('heading', { name: 'Deleting…' })],
    [{ session: null }, page.getByRole('heading', { name: 'Continue to Tandelo' })],
    [{ ready: false }, loading],
    [{ bootError: new Error('Backend is not ready') }, page.getByText('Backend is not ready')],
  ]
  for (const [closed, screen] of gates) {
    app.set(closed)
    await expect.element(screen).toBeVisible()
    expect(page.getByRole('main').elements()).toHaveLength(1)
  }
})
