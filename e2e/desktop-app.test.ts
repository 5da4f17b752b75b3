import { expect, test } from 'vitest'
import type { DesktopBridge } from '#bridge/contract.ts'
import { signInThroughBrowser, startDesktopApp } from './open-page.ts'

test('the desktop app runs once, signs in through the browser, and opens its settings from the menu', async () => {
  const { service, app, page } = await startDesktopApp()
  const config = await page.evaluate(() => (window as unknown as { desktop: DesktopBridge }).desktop.config())
  expect(config).toMatchObject({ apiUrl: service.apiUrl })
  const runsForeignCode = await page.evaluate(() => {
    const script = document.createElement('script')
    script.textContent = 'document.title = "foreign"'
    document.head.append(script)
    return document.title === 'foreign'
  })
  expect(runsForeignCode).toBe(false)
  expect(await app.secondInstance()).toMatchObject({ code: 0 })
  expect(await app.windows()).toHaveLength(1)

  await signInThroughBrowser(page, service, app)
  const [appMenu] = await app.menus()
  const settings = [appMenu?.label ?? '', 'Settings…']
  await app.clickMenu(settings)
  await page.getByRole('dialog', { name: 'Settings' }).getByText('mira@example.com').waitFor()

  const [shown] = await app.windows()
  await app.closeWindow(shown?.id ?? 0)
  expect(await app.windows()).toEqual([])
  await app.clickMenu(settings)
  const reopened = await app.window()
  await reopened.getByRole('button', { name: /^Search/ }).waitFor()
})
