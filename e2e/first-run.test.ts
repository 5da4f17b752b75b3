/*
 * Takes new users from their first code to a bot joining a meeting or a call being recorded. One
 * test runs on the web in two kinds of browser, the other in the desktop app with a browser beside
 * it on the same service. Both refuse first and allow afterwards, because a refusal must not end
 * the setup. `goOn` ties each step to its question, so the steps must come in the order written
 * here.
 */
import { mkdtemp, rm } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { fileURLToPath } from 'node:url'
import type { Page } from 'playwright-core'
import { expect, onTestFinished, test } from 'vitest'
import { writePlayedCall } from '#local/capture/played-call.ts'
import { enterCode, enterCodeInBrowser, phone, startDesktopApp, startWebApp } from './open-page.ts'

const newUser = 'new@example.com'
const tools = fileURLToPath(new URL('../local/capture/system-tools', import.meta.url))

const button = (page: Page, name: string | RegExp) => page.getByRole('button', { name })

/** Goes on from the step that asks this. */
async function goOn(page: Page, question: RegExp) {
  // Waits for the question first, since Continue is there in several steps and the click could hit
  // the one before.
  await page.getByRole('heading', { name: question }).waitFor()
  await button(page, 'Continue').click()
}

test.each([
  ['browser', {}],
  ['phone', { ...phone, isMobile: true, userAgent: 'Mozilla/5.0 (iPhone) Mobile' }],
])('a new user on a %s has Tandelo join their next meeting', async (_, device) => {
  const { service, openPage } = await startWebApp({ botPace: 0 })
  const page = await openPage(device)
  await enterCode(page, service, newUser)
  await page.getByRole('radio', { name: /Tandelo joins/ }).check()
  await goOn(page, /^How should/)
  await goOn(page, /^Should Tandelo auto-record/)
  await page.getByRole('heading', { name: 'Connect your calendar' }).waitFor()
  // The setup must go on at the calendar after a reload, not start again.
  await page.reload()

  // Makes a new wait each time, as one wait catches a single page. It is called before the click
  // that opens the page.
  const opened = () => page.context().waitForEvent('page')
  const refused = opened()
  await button(page, 'Connect Outlook').click()
  // Closing the page without an answer is the refusal, after which the button reads Reopen.
  await (await refused).close()
  const allowed = opened()
  await button(page, 'Reopen').click()
  await button(await allowed, 'Allow').click()
  const meeting = page.getByRole('group', { name: /Weekly planning|Launch: last questions/ }).first()
  // Exactly one choice may be active, whether the control marks it as pressed or as checked.
  await expect.poll(() => meeting.locator('[aria-pressed=true], [aria-checked=true]').count()).toBe(1)
})

test('a new user installs the desktop app, refuses everything once, and their first call is recorded', async () => {
  const folder = await mkdtemp(join(tmpdir(), 'first-run-'))
  onTestFinished(() => rm(folder, { recursive: true, force: true }))
  const callFile = join(folder, 'call.json')
  // The app gets the path of the call's file now, but the file is written only at the end, when
  // the call is to begin.
  const env = { TANDELO_PLAYED_CALL: callFile, TANDELO_SYSTEM_TOOLS: tools }
  const { service, app, page } = await startDesktopApp({ botPace: 0 }, { refusing: true, env })
  // Passing the service on makes the browser and the desktop app share one account.
  const { openPage } = await startWebApp({}, service)
  const browserPage = await openPage()
  await enterCode(browserPage, service, newUser)
  const download = browserPage.waitForEvent('download')
  await button(browserPage, 'Download for macOS').click()
  expect((await download).suggestedFilename()).toBe('Tandelo.dmg')

  await enterCodeInBrowser(page, service, app, newUser)
  await goOn(page, /^Should Tandelo auto-record/)
  for (const name of ['Enable Microphone', 'Enable System audio', 'Allow screen recording']) {
    // Each permission is asked for twice: the first press is refused, so the button must stay for
    // a second, and after that one it must be gone.
    for (const _ of ['refused', 'allowed']) {
      await button(page, name).click()
      // The answer is there once something else may be asked.
      await expect.poll(() => button(page, 'Continue').isEnabled()).toBe(true)
    }
    await expect.poll(() => button(page, name).count()).toBe(0)
  }
  await goOn(page, /^Set up Tandelo/)
  await goOn(page, /^Connect your calendar/)
  await button(page, 'New meeting').first().waitFor()
  await button(browserPage, 'New meeting').first().waitFor()

  writePlayedCall(callFile, { platform: 'zoom', title: 'My first meeting', start: Date.now() })
  // Index 1 is the second window, which comes up beside the main one when the call is noticed.
  await (await app.window(1)).getByRole('button', { name: 'Recording audio' }).waitFor()
})
