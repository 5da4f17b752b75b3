import { once } from 'node:events'
import { createServer, type Server } from 'node:http'
import type { AddressInfo } from 'node:net'
import { fileURLToPath } from 'node:url'
import type { Page } from 'playwright-core'
import { afterAll, beforeAll, describe, expect, test } from 'vitest'
import { type Desktop, launchDesktop, until } from './drive.ts'

const main = fileURLToPath(new URL('./test-app/main.ts', import.meta.url))

declare const bridge: {
  colour: { name: string; paint?: unknown }
  call(channel: string, value?: unknown): Promise<unknown>
  onOpenSettings(listener: (request: unknown) => void): () => void
}

describe('the stand-in for Electron', () => {
  let server: Server
  let origin: string
  let desktop: Desktop
  let page: Page
  const requested: string[] = []

  beforeAll(async () => {
    server = createServer((request, response) => {
      requested.push(request.url ?? '')
      if (request.url === '/moved') response.writeHead(302, { location: '/elsewhere' }).end()
      else {
        const headers = { 'content-type': 'text/html', 'content-security-policy': "default-src 'self'" }
        response.writeHead(200, headers).end(`<title>${request.url}</title><iframe src="/frame"></iframe>`)
      }
    })
    await once(server.listen(0, '127.0.0.1'), 'listening')
    origin = `http://127.0.0.1:${(server.address() as AddressInfo).port}`
    desktop = await launchDesktop({ main, env: { TEST_PAGE: `${origin}/` } })
    page = await desktop.window()
  }, 30_000)

  afterAll(async () => {
    await desktop?.[Symbol.asyncDispose]()
    server?.close()
  })

  test('carries values and errors between page and main process as Electron does', async () => {
    const seen = await page.evaluate(async () => {
      const message = (promise: Promise<unknown>) =>
        promise.catch((error: Error) => `${error.name}: ${error.message}`)
      const loop: Record<string, unknown> = {
        at: new Date(5),
        bytes: new Uint8Array([1, 255]),
        none: undefined,
      }
      loop.self = loop
      const back = (await bridge.call('echo', loop)) as typeof loop
      return {
        colour: Object.entries(bridge.colour),
        isFrozen: Object.isFrozen(bridge) && Object.isFrozen(bridge.colour),
        back: [back.self === back, back.at instanceof Date, String(back.bytes), 'none' in back],
        map: await bridge.call('describe', new Map([[1, -0]])),
        failure: await message(bridge.call('fail')),
        unserved: await message(bridge.call('nobody')),
        uncloneable: await message(bridge.call('echo', { run: () => {} })),
        isMainFrame: await bridge.call('is-main-frame'),
        frameHasBridge: 'bridge' in (window.frames[0] as Window),
      }
    })
    expect(seen).toEqual({
      colour: [['name', 'blue']],
      isFrozen: true,
      back: [true, true, '1,255', true],
      map: '[object Map]',
      failure: "Error: Error invoking remote method 'fail': TypeError: No such bot",
      unserved: "Error: Error invoking remote method 'nobody': Error: No handler registered for 'nobody'",
      uncloneable: 'Error: An object could not be cloned.',
      isMainFrame: true,
      frameHasBridge: false,
    })
  })

  test('keeps the page where it is when the app prevents a navigation', async () => {
    const untilOpened = (count: number) =>
      until('opened links', async () => (await desktop.openedLinks()).length === count)
    // A page that is sent elsewhere before it has left forgets where it was going.
    await page.evaluate(() => location.assign('/outside'))
    await untilOpened(1)
    await page.evaluate(() => location.assign('/moved'))
    await untilOpened(2)
    await page.evaluate(() => window.open('/new-window'))
    await page.evaluate(() => {
      document.body.insertAdjacentHTML('beforeend', '<a href="/link" target="_blank">Link</a>')
    })
    await page.getByText('Link').click()
    const opened = ['/outside', '/elsewhere', '/new-window', '/link'].map((path) => origin + path)
    await untilOpened(opened.length)
    expect(await desktop.openedLinks()).toEqual(opened)
    expect(page.url()).toBe(`${origin}/`)
    expect(requested.filter((path) => !/frame|favicon/.test(path))).toEqual(['/', '/moved'])

    await page.evaluate(() => location.assign('/inside'))
    await page.waitForURL(`${origin}/inside`)
    expect(await page.evaluate(() => bridge.call('echo', 'still here'))).toBe('still here')
  })

  test('lets a menu entry speak to the page', async () => {
    // The page has to listen before the click, which takes another way.
    const heard = await page.evaluateHandle(() => ({
      request: new Promise((resolve) => bridge.onOpenSettings(resolve)),
    }))
    await desktop.clickMenu(['Test', 'Settings…'])
    expect(await heard.evaluate(({ request }) => request)).toEqual({ tab: 'general' })
    await expect(desktop.clickMenu(['Test', 'Nothing'])).rejects.toThrow('no entry “Nothing”')
  })

  test('hands a second launch and links to the first process', async () => {
    expect(await desktop.secondInstance(['app:one', '--two'])).toMatchObject({ code: 0 })
    await desktop.openUrl('app:three')
    expect(await page.evaluate(() => bridge.call('received'))).toEqual([['app:one', '--two'], 'app:three'])
  })

  test('asks the app before it closes a window, and ends when the app quits', async () => {
    const [window] = await desktop.windows()
    expect(window).toMatchObject({ isVisible: true, isFocused: true, bounds: { width: 700, height: 500 } })
    await desktop.closeWindow(window?.id ?? 0)
    expect(await desktop.windows()).toMatchObject([{ isVisible: false, isFocused: false }])
    await desktop.quit()
    expect(await desktop.waitForExit()).toMatchObject({ code: 0 })
  })
})
