import { spawn } from 'node:child_process'
import { readFile } from 'node:fs/promises'
import { join } from 'node:path'
import { type BrowserContext, chromium, type Page } from 'playwright-core'
import { findProgram } from '#scripts/find-program.ts'
import { options } from './options.ts'

/** A WAV file that every microphone hears, and every loudspeaker plays. */
const playedSound = process.env.TANDELO_PLAYED_SOUND

/** Chromium's own sandbox doesn't work for root, nor in most containers. */
const needsNoSandbox = options.headless || process.getuid?.() === 0

type Running = {
  context: BrowserContext
  executablePath: string
  profile: string
  /** The page that Chromium opened by itself. */
  spare: Page | undefined
}

/** A window without a browser's bars and remarks. Chromium accepts no `about:` address here. */
const appWindow = ['--app=data:text/html,', '--test-type', ...(needsNoSandbox ? ['--no-sandbox'] : [])]

let running: Promise<Running> | undefined
let lastOpened: Promise<unknown> = Promise.resolve()

/** Opens a page of the Chromium that shows this app's windows. The first page starts it. */
export function openPage(userData: string) {
  // One after the other, so that each window gets the page opened for it.
  const page = lastOpened.then(async () => {
    running ??= startBrowser(join(userData, 'Chromium'))
    const browser = await running
    const { spare } = browser
    browser.spare = undefined
    if (spare) return spare
    return options.headless ? browser.context.newPage() : openAppWindow(browser)
  })
  lastOpened = page.catch(() => {})
  return page
}

/** A second launch with the same profile makes the running Chromium open the window. */
async function openAppWindow({ context, executablePath, profile }: Running) {
  const opened = context.waitForEvent('page')
  spawn(executablePath, [`--user-data-dir=${profile}`, ...appWindow], { stdio: 'ignore' })
  return opened
}

async function startBrowser(profile: string): Promise<Running> {
  const executablePath = findProgram('chromium')
  if (!executablePath) {
    throw new Error(
      'The desktop app needs Chromium or Chrome here. Install it, or name it in TANDELO_CHROMIUM.',
    )
  }
  const context = await chromium.launchPersistentContext(profile, {
    executablePath,
    headless: options.headless,
    viewport: null,
    // The app itself ends the browser, after its own farewell.
    handleSIGINT: false,
    handleSIGTERM: false,
    handleSIGHUP: false,
    chromiumSandbox: !needsNoSandbox,
    ignoreDefaultArgs: ['--enable-automation'],
    args: [
      // The packaged page is a file whose scripts are modules.
      '--allow-file-access-from-files',
      // Electron grants a page its microphone and screen unless the app objects.
      '--use-fake-ui-for-media-stream',
      ...(options.headless ? ['--use-fake-device-for-media-stream'] : appWindow),
      ...(playedSound ? [`--use-file-for-fake-audio-capture=${playedSound}`] : []),
      ...(options.driven ? ['--remote-debugging-port=0'] : []),
    ],
  })
  context.once('close', () => {
    running = undefined
  })
  // Playwright readies bindings with the first one: a page that opens meanwhile would miss its own.
  await context.exposeBinding('__desktopReady', () => {})
  return { context, executablePath, profile, spare: context.pages()[0] }
}

/** Where a test can reach the same pages. */
export async function readBrowserAddress() {
  if (!running) return undefined
  const port = await readFile(join((await running).profile, 'DevToolsActivePort'), 'utf8')
  return `http://127.0.0.1:${port.split('\n')[0]}`
}

export async function closeBrowser() {
  const browser = await running?.catch(() => undefined)
  await browser?.context.close()
}
