import { expect, test } from 'vitest'
import type { DesktopBridge } from '#bridge/contract.ts'
import { signInThroughBrowser, startDesktopApp } from './open-page.ts'

type Told = { took: number; collapsed: number; closed: number; previews: number }
type Window = { desktop: DesktopBridge; told: Told }

test('a bot’s cloud computer is watched, controlled with the click that asked for it, lost and closed', async () => {
  const { service, app, page } = await startDesktopApp()
  await signInThroughBrowser(page, service, app)
  await page.evaluate(() => {
    const { desktop } = window as unknown as Window
    const told: Told = { took: 0, collapsed: 0, closed: 0, previews: 0 }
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
  const open = (address: string) =>
    page.evaluate(
      (address) =>
        (window as unknown as Window).desktop.openBrowser(address).then(
          () => 'open',
          (error: Error) => error.message,
        ),
      address,
    )
  const expand = (...given: Parameters<DesktopBridge['setBrowserExpanded']>) =>
    page.evaluate(
      (given) =>
        (window as unknown as Window).desktop.setBrowserExpanded(...given).then(
          () => 'done',
          (error: Error) => error.message,
        ),
      given,
    )

  expect(await open('https://example.com/computer/open')).toBe('Invalid Browser connection')
  expect(await open(viewer.replace('?', '/?'))).toBe('Invalid Browser connection')
  expect(await app.views()).toEqual([])
  expect(await Promise.all([open(viewer), open(viewer)])).toEqual(['Browser closed', 'open'])
  expect(await app.views()).toMatchObject([{ isVisible: false }])
  await expect.poll(async () => (await told()).previews).toBeGreaterThan(0)

  await expand(true)
  expect(await app.views()).toMatchObject([{ isVisible: true }])
  await app.clickView({ x: 100, y: 100 }, { x: 120, y: 100 })
  expect(await app.pressKeyInView('Escape')).toBe(true)
  await app.clickView({ x: 200, y: 120 })
  await expect.poll(told).toMatchObject({ took: 1, collapsed: 1 })

  // The clicks that the remote screen got.
  await app.askView(
    `window.clicks = []; addEventListener('pointerdown', (event) => clicks.push(event.clientX))`,
  )
  await expand(true, true)
  await expect.poll(() => app.askView('clicks')).toEqual([200])
  await app.clickView({ x: 300, y: 120 })
  await expect.poll(() => app.askView('clicks')).toEqual([200, 300])
  expect(await app.pressKeyInView('Escape')).toBe(false)

  await app.askView(`document.title = 'Bots browser disconnected'`)
  await expect.poll(told).toMatchObject({ closed: 1 })
  expect(await app.views()).toEqual([])
  expect(await expand(true)).toBe('Browser disconnected. Click the preview to reconnect.')
  expect(await expand(false)).toBe('done')

  expect(await open(viewer)).toBe('open')
  await page.evaluate(() => (window as unknown as Window).desktop.closeBrowser())
  expect(await app.views()).toEqual([])
  expect(await told()).toMatchObject({ closed: 1 })

  for (const fault of [{ drop: 'request' }, { status: 403 }] as const) {
    service.next('GET /computer/open', fault)
    expect(await open(viewer)).toBe('Browser disconnected. Please retry.')
  }
  expect(await open(viewer)).toBe('open')
  await expand(true)
  await page.reload()
  await expect.poll(() => app.views()).toEqual([])
})
