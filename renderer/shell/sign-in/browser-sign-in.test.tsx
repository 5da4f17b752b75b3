/*
 * Tests the desktop sign-in form in a browser, with a fake bridge and a backend client that gets a
 * refusal for each request. The bridge's signIn stays open on a promise that the test settles:
 * Cancel rejects it, and resolving it hands over tokens.
 */
import { createClient } from '@supabase/supabase-js'
import { beforeEach, expect, test, vi } from 'vitest'
import { page } from 'vitest/browser'
import type { SignInTokens } from '#bridge/contract.ts'
import { defaultBuildSettings } from '#common/build-settings.ts'
import { mount } from '#renderer/mount.test-support.ts'
import { BrowserSignIn } from './browser-sign-in.tsx'

/**
 * The replaced fetch answers 401 without using the network, and no session is stored or renewed in
 * the background.
 */
const client = createClient('http://backend.invalid', 'key', {
  auth: { persistSession: false, autoRefreshToken: false },
  global: { fetch: async () => Response.json({ msg: 'x' }, { status: 401 }) },
})
/**
 * Made anew before each test, since a promise settles only once. signIn looks it up when called,
 * so it finds the current one.
 */
let answer: PromiseWithResolvers<SignInTokens>
const bridge = {
  signIn: vi.fn(() => answer.promise),
  cancelSignIn: vi.fn(async () =>
    answer.reject(new Error('Sign-in expired or was canceled. Please try again.')),
  ),
  openExternal: vi.fn(async () => {}),
}

beforeEach(() => {
  answer = Promise.withResolvers()
  mount(<BrowserSignIn bridge={bridge} client={client} />)
})

/**
 * Returns while the form is still waiting. The capitals in the address let a test see that it is
 * sent in lower case.
 */
async function start() {
  await page.getByLabelText('Email address').fill('Mira@Example.com')
  await page.getByRole('button', { name: 'Continue' }).click()
  await expect.element(page.getByRole('button', { name: 'Waiting for sign-in…' })).toBeDisabled()
}

test('waits for the browser until the user cancels, and tells why it ended', async () => {
  await start()
  expect(bridge.signIn).toHaveBeenLastCalledWith({ email: 'mira@example.com' })
  await page.getByRole('button', { name: 'Cancel' }).click()
  await expect
    .element(page.getByRole('alert'))
    .toHaveTextContent('Sign-in expired or was canceled. Please try again.')
  await expect.element(page.getByRole('button', { name: 'Continue' })).toBeEnabled()
})

test('tokens that the backend refuses are no sign-in', async () => {
  await start()
  // The bridge succeeds here, so the failure comes from setSession, and the form shows its own
  // message for it.
  answer.resolve({ access_token: 'a.b.c', refresh_token: 'old' })
  await expect
    .element(page.getByRole('alert'))
    .toHaveTextContent('Could not complete sign-in. Please try again.')
})

test('legal pages open outside the app', async () => {
  await page.getByRole('link', { name: 'Terms of Service' }).click()
  expect(bridge.openExternal).toHaveBeenLastCalledWith(`${defaultBuildSettings.webAppUrl}/terms`)
})
