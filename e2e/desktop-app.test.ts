/*
 * Tests what the desktop app does outside its page: single instance, menus, tray, window, save
 * dialogs and the way back from a connected app. The `app` handle plays the system's part, by
 * clicking menus, opening addresses and answering dialogs, while `page` shows what the user sees.
 * Closing the window only hides it, and several steps rely on that to check what brings it back.
 */
import { mkdtemp, readdir, rm } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { expect, onTestFinished, test } from 'vitest'
import type { DesktopBridge } from '#bridge/contract.ts'
import { signInThroughBrowser, startDesktopApp } from './open-page.ts'

test('the desktop app runs once, signs in through the browser, and opens its settings from the menu', async () => {
  const { service, app, page } = await startDesktopApp()
  const config = await page.evaluate(() => (window as unknown as { desktop: DesktopBridge }).desktop.config())
  expect(config).toMatchObject({ apiUrl: service.apiUrl })
  // An inline script runs as soon as it is appended, so the title can be read straight after. It
  // staying unchanged shows that the page's rules stopped the script.
  const runsForeignCode = await page.evaluate(() => {
    const script = document.createElement('script')
    script.textContent = 'document.title = "foreign"'
    document.head.append(script)
    return document.title === 'foreign'
  })
  expect(runsForeignCode).toBe(false)
  // The second instance must end by itself with code 0 and leave the first one with its single
  // window.
  expect(await app.secondInstance()).toMatchObject({ code: 0 })
  expect(await app.windows()).toHaveLength(1)

  await signInThroughBrowser(page, service, app)
  const [appMenu] = await app.menus()
  // A path of labels. The first is read from the running app, because the name of its own menu can
  // differ.
  const settings = [appMenu?.label ?? '', 'Settings…']
  await app.clickMenu(settings)
  await page.getByRole('dialog', { name: 'Settings' }).getByText('mira@example.com').waitFor()

  // Read anew at each poll, since the tray's menu changes once the calendar is loaded.
  const tray = async () => (await app.trays())[0]?.menu?.map(({ label }) => label)
  await expect.poll(tray).toContain('New Meeting')
  await expect.poll(tray).not.toContain('Loading calendar…')

  const [shown] = await app.windows()
  // A mark that a reload or a new window would lose. Finding it at the end proves that one page
  // lived through every closing and return.
  await page.evaluate(() => document.body.classList.add('still-the-same-page'))
  await app.closeWindow(shown?.id ?? 0)
  expect(await app.windows()).toMatchObject([{ isVisible: false }])
  for (const comeBack of [
    () => app.clickMenu(settings),
    () => app.openUrl('korvel-bots://open'),
    () => app.secondInstance(['korvel-bots://open']),
    () => app.activate(),
    () => app.clickTray(['Open Tandelo']),
  ]) {
    await comeBack()
    await expect.poll(() => app.windows()).toMatchObject([{ isVisible: true }])
    // Hides the window again, so that the next way back starts from the same state.
    await app.closeWindow(shown?.id ?? 0)
  }
  expect(await page.locator('.still-the-same-page').count()).toBe(1)

  await app.clickTray(['Quit'])
  expect(await app.waitForExit()).toMatchObject({ code: 0 })
})

test('files are saved where the user says, and a connected app leads back to the window once', async () => {
  const { service, app, page } = await startDesktopApp()
  await signInThroughBrowser(page, service, app)
  const folder = await mkdtemp(join(tmpdir(), 'saved-'))
  onTestFinished(() => rm(folder, { recursive: true }))
  const { bots, messages } = service.world.accountOf('mira@example.com')
  // Looks up a bot that has a message with attachments, instead of counting on a certain name.
  const holder = bots.find(({ id }) => messages.get(id)?.some(({ data }) => data.attachments?.length))
  await page
    .getByRole('button', { name: holder?.name ?? '' })
    .first()
    .click()
  const download = page.getByRole('button', { name: /^Download / }).first()

  const answerDialog = async (filePath: string) => {
    await expect.poll(() => app.dialogs()).toMatchObject([{ kind: 'showSaveDialog' }])
    await app.answerDialog({ canceled: false, filePath })
  }
  await download.click()
  await answerDialog(join(folder, 'Saved'))
  await expect.poll(() => readdir(folder)).toEqual(['Saved'])

  await download.click()
  // Saving into a folder that doesn't exist must fail visibly, and leave the first file alone.
  await answerDialog(join(folder, 'no such folder', 'Lost'))
  await page.getByText('Could not download this file. Please try again.').first().waitFor()
  expect(await readdir(folder)).toEqual(['Saved'])

  const back = await page.evaluate(() =>
    (window as unknown as { desktop: DesktopBridge }).desktop.connectorReturn('gmail'),
  )
  const [shown] = await app.windows()
  await app.closeWindow(shown?.id ?? 0)
  // The test plays the browser that comes back from the other service. The window is hidden at
  // this point, so its return is due to this request.
  expect((await fetch(`${back}&status=success`)).status).toBe(200)
  await expect.poll(() => app.windows()).toMatchObject([{ isVisible: true }])
  await page.getByRole('dialog', { name: 'Apps' }).waitFor()
  // The address works once: the same request is refused the second time.
  expect((await fetch(`${back}&status=success`)).status).toBe(400)
})
