/*
 * Checks in two tests that a language picked in the settings takes hold elsewhere too. The first
 * puts a desktop app and a web tab on one service, switches the tab to German and looks for German
 * in the desktop page, tray and menus, then in a second launch on the same home folder. The second
 * stops the page's clock and reads the first status name after a reload, once with the German file
 * within reach and once with it held back.
 */
import { mkdtemp, rm } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import type { Page } from 'playwright-core'
import { expect, onTestFinished, test } from 'vitest'
import { launchDesktop } from '#local/desktop/drive.ts'
import { signIn, signInThroughBrowser, startDesktopApp, startWebApp } from './open-page.ts'

async function openSettings(page: Page) {
  await page.getByRole('button', { name: 'Account menu' }).click()
  await page.getByRole('menuitem', { name: 'Settings' }).click()
}

/** Keeps the name of the first thing that the page shows after each load. */
function watchFirstFrame(page: Page) {
  // Init scripts run before the page's own, on loads that start after this call, so a reload has
  // to follow. The observer goes on until a status has a name that isn't empty, then stops, so
  // that later names can't replace the first.
  return page.addInitScript(() => {
    new MutationObserver((_, observer) => {
      const name = document.querySelector('#root [role="status"]')?.getAttribute('aria-label')
      if (!name) return
      document.documentElement.dataset.first = name
      observer.disconnect()
    }).observe(document, { subtree: true, childList: true })
  })
}

const firstFrame = (page: Page) => page.locator('html').getAttribute('data-first')

test('a language chosen in one window reaches the others, the tray and the menus, and stays', async () => {
  const home = await mkdtemp(join(tmpdir(), 'languages-'))
  onTestFinished(() => rm(home, { recursive: true, force: true, maxRetries: 5 }))
  const { service, app, page } = await startDesktopApp({}, { home })
  await signInThroughBrowser(page, service, app)
  const { openPage } = await startWebApp({}, service)
  const tab = await openPage()
  await signIn(tab, service)

  await openSettings(tab)
  await tab.getByRole('button', { name: 'Language, System' }).click()
  await tab.keyboard.type('germ')
  await tab.keyboard.press('Enter')
  await tab.getByRole('button', { name: 'Sprache, Deutsch' }).waitFor()

  await page.getByRole('button', { name: 'Kontomenü' }).waitFor()
  const menus = async (from: Pick<typeof app, 'trays' | 'menus'>) => [
    ...((await from.trays())[0]?.menu ?? []).map(({ label }) => label),
    ...((await from.menus())[0]?.submenu ?? []).map(({ label }) => label),
  ]
  await expect.poll(() => menus(app)).toEqual(expect.arrayContaining(['Neues Meeting', 'Einstellungen…']))

  await app.clickTray(['Beenden'])
  await app.waitForExit()
  // This launch gets another address than the service's, so German has to come from what the first
  // run left in the home folder.
  const next = await launchDesktop({ mac: true, home, env: { TANDELO_API_URL: 'http://127.0.0.1:9' } })
  onTestFinished(() => next[Symbol.asyncDispose]())
  await expect.poll(() => menus(next)).toContain('Einstellungen…')
})

test('a page begins in the chosen language, waits two seconds for it at most, and forgets it with the account', async () => {
  const { service, openPage } = await startWebApp()
  const page = await openPage()
  await signIn(page, service)
  await openSettings(page)
  await page.getByRole('button', { name: 'Language, System' }).click()
  await page.getByRole('option', { name: /Deutsch/ }).click()
  await page.getByRole('button', { name: 'Sprache, Deutsch' }).waitFor()

  await watchFirstFrame(page)
  const now = Date.now()
  await page.clock.install({ time: now })
  // From here the page's timers move only with runFor, so the German name after the next reload
  // can't have waited for one.
  await page.clock.pauseAt(now + 60_000)
  await page.reload()
  await expect.poll(() => firstFrame(page)).toBe('Arbeitsbereich wird geladen')

  const slow = Promise.withResolvers<void>()
  await page.route(/\/de-[^/]+\.js$/, async (route) => {
    await slow.promise
    await route.continue()
  })
  await page.reload()
  // 1,900 ms fall short of the two seconds and 2,100 ms pass them: first no name may show, then
  // the English one, with the German file still held.
  await page.clock.runFor(1_900)
  expect(await firstFrame(page)).toBe(null)
  await page.clock.runFor(200)
  await expect.poll(() => firstFrame(page)).toBe('Loading workspace')
  slow.resolve()
  await page.clock.resume()
  await page.getByRole('button', { name: 'Kontomenü' }).click()
  await page.getByRole('menuitem', { name: 'Abmelden' }).click()
  // The English label shows that German went with the account.
  await page.getByRole('button', { name: 'Continue' }).waitFor()
})
