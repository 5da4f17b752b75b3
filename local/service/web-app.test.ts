/*
 * Walks through the browser sign-in in a real Chromium, with `BrowserAuth` playing the desktop
 * app's part. The tests share one service and one browser, and each opens its own page.
 */
import { type Browser, chromium } from 'playwright-core'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { BrowserAuth } from '#main/sign-in/browser-auth.ts'
import { findProgram } from '#scripts/find-program.ts'
import { type LocalService, startLocalService } from './service.ts'

let service: LocalService
let browser: Browser
beforeAll(async () => {
  service = await startLocalService({ port: 0, print: () => undefined })
  browser = await chromium.launch({ executablePath: findProgram('chromium') })
})
afterAll(() => Promise.all([browser.close(), service.close()]))

test('a person signs the desktop app in through the browser', async () => {
  const page = await browser.newPage()
  const signIn = new BrowserAuth(
    service.webAppUrl,
    async (address) => void (await page.goto(address)),
    () => undefined,
  )
  // Not awaited yet: the tokens arrive only after the page has posted them to the callback,
  // several steps below.
  const tokens = signIn.start({ email: 'Anna@example.com' })
  await page.getByRole('button', { name: 'Continue' }).click()
  // Two digits can't match, so the page must show the error and keep the form usable for the right
  // code.
  await page.getByRole('textbox', { name: 'Code' }).fill('12')
  await page.getByRole('button', { name: 'Sign in' }).click()
  await page.getByText('That code is invalid or expired.').waitFor()

  // The code is looked up in lower case, because the page lowercases the address before asking for
  // one.
  await page.getByRole('textbox', { name: 'Code' }).fill(service.codeFor('anna@example.com') ?? '')
  await page.getByRole('button', { name: 'Sign in' }).click()
  await page.getByRole('heading', { name: 'You’re signed in' }).waitFor()

  const answer = await fetch(`${service.supabaseUrl}/auth/v1/user`, {
    headers: { apikey: service.supabaseAnonKey, authorization: `Bearer ${(await tokens).access_token}` },
  })
  expect(await answer.json()).toMatchObject({ email: 'anna@example.com' })
  signIn.cancel()
})

test.each(['https://elsewhere.example/callback', 'http://127.0.0.1:80@elsewhere.example/callback'])(
  'a link that would lead the session to %s offers no sign-in',
  async (place) => {
    const page = await browser.newPage()
    // The state has the right form, so the place alone decides.
    const callback = `${place}?state=${'a'.repeat(64)}`
    await page.goto(`${service.webAppUrl}/#${new URLSearchParams({ callback, email: 'anna@example.com' })}`)
    await page.getByText('Open the Tandelo app on this computer').waitFor()
    expect(await page.getByRole('textbox').count()).toBe(0)
  },
)
