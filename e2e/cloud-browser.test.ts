/*
 * Tests the view of a bot's computer from both sides: what the user sees in the app, and what
 * `service.computers` says was typed and who is in control. The first test calls the desktop
 * bridge directly and counts its events, while the other two go through the page, in the desktop
 * app and on the web, starting from a bot's request for help. Connections are broken on purpose,
 * and keys typed meanwhile must not arrive anywhere.
 */
import type { Page } from 'playwright-core'
import { expect, test } from 'vitest'
import type { DesktopBridge } from '#bridge/contract.ts'
import { until } from '#local/desktop/drive.ts'
import type { LocalService } from '#local/service/service.ts'
import { signIn, signInThroughBrowser, startDesktopApp, startWebApp } from './open-page.ts'

/**
 * How often each bridge event has fired since the listeners were added. The counts only grow, so
 * later checks expect totals.
 */
type Told = { took: number; collapsed: number; closed: number; previews: number }
/**
 * Hides the DOM's own `Window` type in this file, which is why the casts go through `unknown`.
 */
type Window = { desktop: DesktopBridge; told: Told }

test('a bot’s cloud computer is watched, controlled with the click that asked for it, lost and closed', async () => {
  const { service, app, page } = await startDesktopApp()
  await signInThroughBrowser(page, service, app)
  await page.evaluate(() => {
    const { desktop } = window as unknown as Window
    const told: Told = { took: 0, collapsed: 0, closed: 0, previews: 0 }
    // Kept on the page's window so that later `evaluate` calls find the same object.
    Object.assign(window, { told })
    const count = (what: keyof Told) => () => {
      told[what] += 1
    }
    desktop.onBrowserTakeover(count('took'))
    desktop.onBrowserCollapsed(count('collapsed'))
    desktop.onBrowserClosed(count('closed'))
    desktop.onBrowserPreview(count('previews'))
  })
  const told = () => page.evaluate(() => (window as unknown as Window).told)
  const [bot] = service.world.accountOf('mira@example.com').bots
  const answer = await fetch(
    `${service.browserServiceUrl}/bots/${bot?.id}/computer/connect?observe=true&viewer=url`,
    {
      method: 'POST',
      headers: { Authorization: `Bearer ${service.signIn('mira@example.com').access_token}` },
    },
  )
  const { url: viewer } = (await answer.json()) as { url: string }
  // Turns the outcome into a string, so that a refusal can be compared like a success. A rejection
  // that crossed `evaluate` would come back wrapped in Playwright's own text.
  const open = (address: string) =>
    page.evaluate(
      (address) =>
        (window as unknown as Window).desktop.openBrowser(address).then(
          () => 'open',
          (error: Error) => error.message,
        ),
      address,
    )
  // Takes its arguments from the bridge's signature, so a change there shows up here as a type
  // error.
  const expand = (...given: Parameters<DesktopBridge['setBrowserExpanded']>) =>
    page.evaluate(
      (given) =>
        (window as unknown as Window).desktop.setBrowserExpanded(...given).then(
          () => 'done',
          (error: Error) => error.message,
        ),
      given,
    )

  // Neither another host nor the right host with a slash added to the path may be opened, and no
  // view may be left behind by the attempt.
  expect(await open('https://example.com/computer/open')).toBe('Invalid Browser connection')
  expect(await open(viewer.replace('?', '/?'))).toBe('Invalid Browser connection')
  expect(await app.views()).toEqual([])
  // Of two openings at once the later one wins, and the earlier ends with an error instead of
  // hanging. Just one view remains.
  expect(await Promise.all([open(viewer), open(viewer)])).toEqual(['Browser closed', 'open'])
  expect(await app.views()).toMatchObject([{ isVisible: false }])
  // Previews come while the view is still hidden.
  await expect.poll(async () => (await told()).previews).toBeGreaterThan(0)

  await expand(true)
  expect(await app.views()).toMatchObject([{ isVisible: true }])
  // This passes a second point 20 to the right, the later call just one point. Only one takeover
  // is expected from the two together.
  await app.clickView({ x: 100, y: 100 }, { x: 120, y: 100 })
  // True means that the app kept the key for itself, here to collapse the view. Once the user has
  // control the same key gives false.
  expect(await app.pressKeyInView('Escape')).toBe(true)
  await app.clickView({ x: 200, y: 120 })
  await expect.poll(told).toMatchObject({ took: 1, collapsed: 1 })

  // The clicks that the remote screen got.
  await app.askView(
    `window.clicks = []; addEventListener('pointerdown', (event) => clicks.push(event.clientX))`,
  )
  // The second argument hands over control. The listener was added after the click at 200, so that
  // click can only be in the list because it was delivered again now. The next one, at 300,
  // arrives directly.
  await expand(true, true)
  await expect.poll(() => app.askView('clicks')).toEqual([200])
  await app.clickView({ x: 300, y: 120 })
  await expect.poll(() => app.askView('clicks')).toEqual([200, 300])
  expect(await app.pressKeyInView('Escape')).toBe(false)

  const [mainWindow] = await app.windows()
  // Closing the window collapses the view too, which makes the second collapse.
  await app.closeWindow(mainWindow?.id ?? 0)
  await expect.poll(told).toMatchObject({ collapsed: 2 })
  await app.activate()

  // The app learns from the page's title that the connection is gone, so setting the title is
  // enough to play a loss.
  await app.askView(`document.title = 'Bots browser disconnected'`)
  await expect.poll(told).toMatchObject({ closed: 1 })
  expect(await app.views()).toEqual([])
  expect(await expand(true)).toBe('Browser disconnected. Click the preview to reconnect.')
  // Collapsing works without a view, whereas expanding needs one and fails with the message.
  expect(await expand(false)).toBe('done')

  expect(await open(viewer)).toBe('open')
  await page.evaluate(() => (window as unknown as Window).desktop.closeBrowser())
  expect(await app.views()).toEqual([])
  // Still 1: closing that the app asked for itself isn't reported as a loss.
  expect(await told()).toMatchObject({ closed: 1 })

  // A cut connection and a refusal give the user the same message. Each fault is used up by one
  // opening, so the opening after the loop succeeds.
  for (const fault of [{ drop: 'request' }, { status: 403 }] as const) {
    service.next('GET /computer/open', fault)
    expect(await open(viewer)).toBe('Browser disconnected. Please retry.')
  }
  expect(await open(viewer)).toBe('open')
  await expand(true)
  // The view belongs to the page that opened it, and a reload must not leave it lying over the new
  // one.
  await page.reload()
  await expect.poll(() => app.views()).toEqual([])
})

/** Lets a bot of the lively account ask for help in its browser, and takes up its request. */
async function takeUpRequest(page: Page, service: LocalService) {
  await page.getByRole('button', { name: /^Otto/ }).click()
  await page.getByRole('textbox', { name: /^Message Otto/ }).fill('Log in to the train website')
  await page.keyboard.press('Enter')
  // The last region is the newest request, in case the transcript holds older ones.
  const request = page.getByRole('region', { name: 'Browser action needed' }).last()
  await request.getByRole('button', { name: 'Take over', exact: true }).click()
  const otto = service.world.accountOf('mira@example.com').bots.find(({ name }) => name === 'Otto')
  // `computer` is a function so that polls see the present state, not the one at the time of the
  // request.
  return { bot: otto?.id ?? '', computer: () => service.computers.look(otto?.id ?? '') }
}

test('in the desktop app a bot’s user signs in for it, though the connection breaks while they type', async () => {
  const { service, app, page } = await startDesktopApp({ botPace: 0 })
  await signInThroughBrowser(page, service, app)
  const { bot, computer } = await takeUpRequest(page, service)
  const release = page.getByRole('button', { name: 'Release control' })
  const type = async (text: string) => {
    // Looked up at each call, because the view that is opened after a loss is another page than
    // the first. Without a view nothing is typed, and the poll that follows fails.
    const view = page
      .context()
      .pages()
      .find((page) => page.url().includes('/computer/open'))
    await view?.keyboard.type(text)
  }
  await release.waitFor()
  await type('mira@ex')
  await expect.poll(() => computer()?.typed).toEqual({ email: 'mira@ex' })

  service.computers.disconnect(bot)
  await page.getByText('Browser disconnected. Click the preview to reconnect.').waitFor()
  // The user types on without noticing the loss. The rest of the address and the password must
  // reach neither the remote field nor the message box, where the line break could even send them.
  await page.keyboard.type('ample.com secret\n')
  await expect.poll(() => computer()?.isControlled).toBe(false)
  expect(computer()?.typed).toEqual({ email: 'mira@ex' })
  expect(await page.getByRole('textbox', { name: /^Message Otto/ }).textContent()).toBe('')

  await page.getByRole('button', { name: /^Open Otto/ }).click()
  await until('watched browser', async () => (await app.views())[0]?.isVisible)
  // The click that takes control reaches the page, too: it chooses the password's field.
  await app.clickView({ x: 300, y: 265 })
  await expect.poll(() => computer()?.focus).toBe('password')
  await type('secret')
  await expect.poll(() => computer()?.typed).toEqual({ email: 'mira@ex', password: 'secret' })
  await type('\n')
  // The name is just what arrived before the break, which shows that the lost keys weren't
  // delivered late.
  await expect.poll(() => computer()?.signedInAs).toBe('mira@ex')
  await page.getByRole('button', { name: "I'm done, continue" }).click()
  await page.getByRole('region', { name: 'Conversation transcript' }).getByText('I’m signed in as').waitFor()
  expect(computer()?.isControlled).toBe(false)
  expect(await app.views()).toMatchObject([{ isVisible: false }])

  // The keyboard takes control, comes back from the remote screen, which gets all other keys, and gives it back.
  await page.getByRole('button', { name: /^Open Otto/ }).press('Enter')
  await until('watched browser', async () => (await app.views())[0]?.isVisible)
  const takeControl = page.getByRole('button', { name: 'Take control' })
  await takeControl.press('Enter')
  await release.waitFor()
  // False for Tab, which goes on to the remote screen, and true for F6, which the app keeps to
  // bring the focus back.
  expect([await app.pressKeyInView('Tab'), await app.pressKeyInView('F6')]).toEqual([false, true])
  // The focus must be on the button before Enter is pressed, or the key would go elsewhere.
  await expect.poll(() => release.evaluate((button) => button === document.activeElement)).toBe(true)
  await page.keyboard.press('Enter')
  await expect.poll(() => computer()?.isControlled).toBe(false)

  await takeControl.press('Enter')
  await release.waitFor()
  expect(computer()?.isControlled).toBe(true)
  // Quits while the user is in control, so that the last check can show that quitting gives it
  // back.
  await app.quit()
  expect(await app.waitForExit()).toMatchObject({ code: 0 })
  expect(computer()?.isControlled).toBe(false)
})

test('on the web a bot’s user signs in for it in a window of its own, which can’t reach the app', async () => {
  const { service, openPage } = await startWebApp({ botPace: 0 })
  const page = await openPage()
  await signIn(page, service)
  const { bot, computer } = await takeUpRequest(page, service)
  const takeControl = page.getByRole('button', { name: 'Take control' })
  // Only a click on this button may open a window: the request leads to it.
  await expect.poll(() => takeControl.evaluate((button) => button.matches(':focus-visible'))).toBe(true)
  // Enter works here because the focus is already on the button, as the poll has just made sure.
  const [viewer] = await Promise.all([page.waitForEvent('popup'), page.keyboard.press('Enter')])
  await expect.poll(() => viewer.title()).toBe('Bots browser connected')
  await viewer.keyboard.type('mira@ex')
  await expect.poll(() => computer()?.typed).toEqual({ email: 'mira@ex' })

  // By itself it would be back after a second.
  service.next('GET /computer/live', { hold: true })
  service.computers.disconnect(bot)
  await expect.poll(() => viewer.title()).toBe('Bots browser disconnected')
  await viewer.keyboard.type('lost')
  // Repeated until there is a held request to let go, since the window may not have tried again
  // yet.
  await expect.poll(() => service.release()).toBe(true)
  await expect.poll(() => viewer.title()).toBe('Bots browser connected')
  await viewer.keyboard.press('Tab')
  await viewer.keyboard.type('secret\n')
  // Were the word typed during the break delivered later, the name or the password would contain
  // it.
  await expect.poll(() => computer()?.signedInAs).toBe('mira@ex')
  // Runs inside the viewer's window, where `opener.top` is the app's page. The browser itself must
  // refuse the navigation.
  const sendAppAway = () => {
    window.opener.top.location.href = 'about:blank'
  }
  await expect(viewer.evaluate(sendAppAway)).rejects.toThrow('does not have permission to navigate')

  // Starts waiting before the click that makes the window close.
  const closed = viewer.waitForEvent('close')
  await page.getByRole('button', { name: "I'm done, continue" }).click()
  await closed
  await page.getByRole('region', { name: 'Conversation transcript' }).getByText('I’m signed in as').waitFor()
  expect(computer()?.isControlled).toBe(false)
})
