import { createHash, randomBytes } from 'node:crypto'
import { chmod, glob, mkdtemp, rm, writeFile } from 'node:fs/promises'
import { createServer } from 'node:http'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { expect, onTestFinished, test } from 'vitest'
import type { DesktopBridge } from '#bridge/contract.ts'
import { type LaunchOptions, launchDesktop } from '#local/desktop/drive.ts'
import { listen } from '#scripts/listen.ts'

const hashOf = (bytes: string | Buffer) => createHash('sha512').update(bytes).digest('base64')

/** A feed with a newer version, and the installed app that follows it. */
async function startInstalledApp(launch: LaunchOptions) {
  const installer = randomBytes(500_000)
  // What Windows starts is a program that has nothing to do.
  installer.write('#!/bin/sh\nexit 0\n')
  const feed = { hash: hashOf('another file') }
  const server = createServer((request, response) => {
    const { pathname } = new URL(request.url ?? '', 'http://feed')
    if (!pathname.endsWith('.yml')) return response.end(installer)
    const file = `Tandelo.${launch.mac ? 'zip' : 'exe'}`
    response.end(
      `version: 2.0.0\nfiles:\n  - url: ${file}\n    sha512: ${feed.hash}\n    size: ${installer.length}\n`,
    )
  })
  const address = await listen(server, { first: 0 })
  onTestFinished(() => void server.close())

  const resources = await mkdtemp(join(tmpdir(), 'installed-'))
  onTestFinished(() => rm(resources, { recursive: true, force: true }))
  await writeFile(
    join(resources, 'app-update.yml'),
    `provider: generic\nurl: ${address}\nupdaterCacheDirName: tandelo-updater\n`,
  )
  const env = { RESOURCES: resources, HOME: resources, XDG_CACHE_HOME: resources, LOCALAPPDATA: resources }
  const app = await launchDesktop({ packaged: true, env, ...launch })
  onTestFinished(() => app[Symbol.asyncDispose]())
  const page = await app.window()
  // The app would look by itself, too, at a moment of its own.
  await page.evaluate(() =>
    (window as unknown as { desktop: DesktopBridge }).desktop.setAutomaticUpdates(false),
  )
  const call = (name: 'updateState' | 'checkUpdate') =>
    page.evaluate((name) => (window as unknown as { desktop: DesktopBridge }).desktop[name](), name)

  return {
    app,
    /** Offers the file that the feed's checksum belongs to. */
    mendFeed() {
      feed.hash = hashOf(installer)
    },
    async allowInstaller() {
      for await (const file of glob(`${resources}/**/Tandelo.exe`)) await chmod(file, 0o700)
    },
    press: () => call('checkUpdate'),
    label: async () => (await call('updateState')).label,
  }
}

test('Windows: refuses a wrong file, stays open without an installer, and ends for one that starts', async () => {
  const { app, mendFeed, allowInstaller, press, label } = await startInstalledApp({ windows: true })
  await press()
  await expect.poll(label).toBe('Update Failed — Retry')
  mendFeed()
  await press()
  await expect.poll(label).toBe('Restart to Update (2.0.0)')

  await press()
  await expect.poll(label).toBe('Update Failed — Retry')
  expect(await app.windows()).toHaveLength(1)

  await allowInstaller()
  await press()
  await expect.poll(label).toBe('Update Failed — Retry')
  press().catch(() => {})
  expect(await app.waitForExit()).toMatchObject({ code: 0 })
})

test('Mac: refuses a wrong file, and ends for the right one', async () => {
  const { app, mendFeed, press, label } = await startInstalledApp({ mac: true })
  await press()
  await expect.poll(label).toBe('Update Failed — Retry')
  mendFeed()
  await press()
  await expect.poll(label).toBe('Restart to Update (2.0.0)')
  press().catch(() => {})
  expect(await app.waitForExit()).toMatchObject({ code: 0 })
})
