import { createServer } from 'node:http'
import { fileURLToPath } from 'node:url'
import { type BrowserContextOptions, chromium, type Page } from 'playwright-core'
import { expect, onTestFinished } from 'vitest'
import { type Desktop, type LaunchOptions, launchDesktop, until } from '#local/desktop/drive.ts'
import type { ServiceOptions } from '#local/service/contract.ts'
import { type LocalService, startLocalService } from '#local/service/service.ts'
import { findProgram } from '#scripts/find-program.ts'
import { listen } from '#scripts/listen.ts'
import { servePage } from '#scripts/serve-page.ts'

const builtPage = fileURLToPath(new URL('../out/renderer', import.meta.url))
/** Only a test that fails waits this long. */
const patience = 120_000

export const phone = { viewport: { width: 390, height: 844 }, hasTouch: true }

/** Services with a lively account, on ports of their own. Like all that is started here they end with the test. */
async function startService(options: ServiceOptions) {
  const service = await startLocalService({
    port: 0,
    account: 'lively',
    print() {},
    ...options,
  })
  onTestFinished(() => service.close())
  return service
}

async function startBrowser() {
  const browser = await chromium.launch({ executablePath: findProgram('chromium') })
  onTestFinished(() => browser.close())
  return browser
}

/** The web app, served to a browser, with services that run already or its own. What a page throws fails the test. */
export async function startWebApp(options: ServiceOptions = {}, running?: LocalService) {
  const service = running ?? (await startService(options))
  const server = createServer(servePage(builtPage, service.apiUrl))
  const address = await listen(server, { first: 0 })
  onTestFinished(() => void server.close())
  const errors: string[] = []
  onTestFinished(() => expect(errors).toEqual([]))
  const browser = await startBrowser()

  /** Opens the app as on another computer, or, given a page, in another tab beside it. */
  async function openPage(where: BrowserContextOptions | Page = {}) {
    const context = 'context' in where ? where.context() : await browser.newContext(where)
    const page = await context.newPage()
    page.setDefaultTimeout(patience)
    page.on('pageerror', (error) => errors.push(error.stack ?? error.message))
    await page.goto(address)
    return page
  }

  return { service, openPage }
}

/** The desktop app with its real main process, as on a Mac. */
export async function startDesktopApp(options: ServiceOptions = {}, launch: LaunchOptions = {}) {
  const service = await startService(options)
  const app = await launchDesktop({
    mac: true,
    ...launch,
    env: { ...launch.env, TANDELO_API_URL: service.apiUrl, TANDELO_WEB_APP_URL: service.webAppUrl },
  })
  onTestFinished(() => app[Symbol.asyncDispose]())
  const page = await app.window()
  page.setDefaultTimeout(patience)
  return { service, app, page }
}

/** Signs in with the code from the e-mail, without touching the mouse. */
export async function signIn(page: Page, service: LocalService, email?: string) {
  await enterCode(page, service, email)
  await page.getByRole('button', { name: /^Search/ }).waitFor()
}

/** The same for people who don't come into the app yet. */
export async function enterCode(page: Page, service: LocalService, email = 'mira@example.com') {
  await page.getByLabel('Email address').waitFor()
  await page.keyboard.type(email)
  await page.keyboard.press('Enter')
  await page.getByLabel('Code').waitFor()
  await page.keyboard.type(service.codeFor(email) ?? '')
}

/** Signs in to the desktop app: the computer's browser opens the web app's page, which sends the session back. */
export async function signInThroughBrowser(page: Page, service: LocalService, app: Desktop) {
  await enterCodeInBrowser(page, service, app)
  await page.getByRole('button', { name: /^Search/ }).waitFor()
}

/** The same for people who don't come into the app yet. The browser's page is theirs for what else it is needed for. */
export async function enterCodeInBrowser(
  page: Page,
  service: LocalService,
  app: Desktop,
  email = 'mira@example.com',
) {
  await page.getByLabel('Email address').fill(email)
  await page.getByRole('button', { name: 'Continue' }).click()
  const address = await until('sign-in page', async () => (await app.openedLinks())[0])
  const browser = await startBrowser()
  const webPage = await browser.newPage()
  webPage.setDefaultTimeout(patience)
  await webPage.goto(address)
  await webPage.getByRole('button', { name: 'Continue' }).click()
  await webPage.getByText('We sent a 6-digit code').waitFor()
  await webPage.getByLabel('Code').fill(service.codeFor(email) ?? '')
  await webPage.getByRole('button', { name: 'Sign in' }).click()
  await webPage.getByRole('heading', { name: 'You’re signed in' }).waitFor()
  return webPage
}
