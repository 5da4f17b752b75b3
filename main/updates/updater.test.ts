import { EventEmitter } from 'node:events'
import { mkdtempSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { expect, onTestFinished, test, vi } from 'vitest'
import { createPlayedClock } from '../played-clock.test-support.ts'
import type { Program } from '../program.ts'
import { createUpdater, type UpdateService } from './updater.ts'

function startUpdater({ platform = 'win32' as NodeJS.Platform, preference = '', hasFeed = true } = {}) {
  const folder = mkdtempSync(join(tmpdir(), 'updater-'))
  onTestFinished(() => rmSync(folder, { recursive: true }))
  if (preference) writeFileSync(join(folder, 'update-preferences.json'), preference)
  const clock = createPlayedClock()
  const app = Object.assign(new EventEmitter(), { getPath: () => folder })
  const system = new EventEmitter()
  const service = Object.assign(new EventEmitter(), {
    checkForUpdates: vi.fn<() => Promise<{ downloadPromise?: Promise<never> } | null>>(async () => null),
    quitAndInstall: vi.fn(),
    netSession: { closeAllConnections: vi.fn() },
  })
  const onChange = vi.fn()
  const program = {
    electron: { app, autoUpdater: system },
    platform,
    updateService: hasFeed ? (service as unknown as UpdateService) : undefined,
  } as unknown as Program
  const updater = createUpdater(onChange, program, clock)
  const downloadedFile = join(folder, 'installer.exe')
  writeFileSync(downloadedFile, '')
  return {
    updater,
    service,
    clock,
    onChange,
    downloadedFile,
    download: () => service.emit('update-downloaded', { version: '2.0.0', downloadedFile }),
    /** The updater asks the app to end; answers whether it does. */
    quit() {
      system.emit('before-quit-for-update')
      const preventDefault = vi.fn()
      app.emit('before-quit', { preventDefault })
      return preventDefault.mock.calls.length === 0
    },
  }
}

test('looks for updates by itself, unless the user doesn’t want that', async () => {
  const { updater, service, clock } = startUpdater()
  clock.pass(9_999)
  expect(service.checkForUpdates).not.toHaveBeenCalled()
  clock.pass(1)
  await expect.poll(() => updater.state().checking).toBe(false)
  clock.pass(15 * 60_000)
  expect(service.checkForUpdates).toHaveBeenCalledTimes(2)

  const manual = startUpdater({ preference: '{"automatic":false}' })
  manual.clock.pass(60 * 60_000)
  expect(manual.service.checkForUpdates).not.toHaveBeenCalled()
  await manual.updater.check()
  await manual.updater.setAutomatic(true)
  expect(manual.service.checkForUpdates).toHaveBeenCalledTimes(2)
})

test('a build without a feed never asks for one', async () => {
  const { updater, service, clock } = startUpdater({ hasFeed: false })
  clock.pass(60 * 60_000)
  await updater.check()
  updater.install()
  expect(updater.state()).toMatchObject({ enabled: false, label: 'Check for Updates…' })
  expect(service.checkForUpdates).not.toHaveBeenCalled()
})

test('tells how far an update is, and downloads it once', async () => {
  const { updater, service, download, onChange } = startUpdater()
  const checking = updater.check()
  expect(updater.state()).toMatchObject({ checking: true, label: 'Checking for Updates…' })
  service.emit('update-available', { version: '2.0.0' })
  await checking
  expect(updater.state()).toMatchObject({ checking: false, label: 'Downloading Update…', percent: null })
  const shown = [120, -5, 41.5, Number.NaN].map((percent) => {
    service.emit('download-progress', { percent })
    return updater.state().percent
  })
  expect(shown).toEqual([100, 0, 41.5, null])
  await updater.check()
  download()
  service.emit('download-progress', { percent: 3 })
  await updater.check()
  expect(updater.state()).toMatchObject({ ready: true, percent: 100, label: 'Restart to Update (2.0.0)' })
  expect(service.checkForUpdates).toHaveBeenCalledTimes(1)
  expect(onChange).toHaveBeenCalledTimes(8)
})

test('a failed check or download can be tried again', async () => {
  const { updater, service } = startUpdater()
  service.checkForUpdates.mockImplementationOnce(async () => {
    service.emit('error', new Error('Offline'))
    throw new Error('Offline')
  })
  await updater.check()
  expect(updater.state()).toMatchObject({ failed: true, label: 'Update Check Failed — Retry' })

  service.checkForUpdates.mockImplementationOnce(async () => {
    service.emit('update-available', { version: '2.0.0' })
    return { downloadPromise: Promise.reject(new Error('Wrong checksum')) }
  })
  await updater.check()
  service.emit('error', new Error('Wrong checksum'))
  expect(updater.state()).toMatchObject({ failed: true, downloading: false, label: 'Update Failed — Retry' })

  await updater.check()
  service.emit('update-not-available', {})
  expect(updater.state()).toMatchObject({ failed: false, label: 'Up to Date — Check Again' })
})

test('a feed that falls silent is given up, and asked again', async () => {
  const { updater, service, clock } = startUpdater()
  const silence = Promise.withResolvers<null>()
  const { closeAllConnections } = service.netSession
  closeAllConnections.mockImplementationOnce(() => silence.reject(new Error('Aborted')))
  service.checkForUpdates.mockReturnValueOnce(silence.promise)
  const checking = updater.check()
  clock.pass(120_000)
  await checking
  expect(updater.state()).toMatchObject({ checking: false, label: 'Update Check Failed — Retry' })

  await updater.check()
  service.emit('update-available', { version: '2.0.0' })
  clock.pass(100_000)
  service.emit('download-progress', { percent: 3 })
  clock.pass(119_999)
  expect(closeAllConnections).toHaveBeenCalledTimes(1)
  clock.pass(1)
  expect(closeAllConnections).toHaveBeenCalledTimes(2)
})

test('on Windows the app stays open when the installer can’t start, and the update can be tried again', () => {
  const { updater, service, clock, download, quit } = startUpdater()
  const failed = { ready: true, installing: false, failed: true, label: 'Update Failed — Retry' }
  download()
  service.quitAndInstall.mockImplementationOnce(() => service.emit('error', new Error('Not allowed')))
  updater.install()
  expect(quit()).toBe(false)
  expect(updater.isRestarting()).toBe(false)
  expect(updater.state()).toMatchObject(failed)

  // The service passes this attempt over.
  updater.install()
  updater.install()
  clock.pass(999)
  expect(updater.state()).toMatchObject({ installing: true, label: 'Restarting to Update…' })
  clock.pass(1)
  expect(updater.state()).toMatchObject(failed)

  updater.install()
  expect(updater.isRestarting()).toBe(false)
  // Something looked at the installer before it let it start.
  clock.pass(2_000)
  expect(quit()).toBe(true)
  expect(updater.isRestarting()).toBe(true)
  expect(service.quitAndInstall.mock.calls).toEqual(Array(3).fill([false, true]))
})

test('on a Mac the package may take its time, and windows live on until the app really ends', () => {
  const { updater, service, clock, download, quit } = startUpdater({ platform: 'darwin' })
  download()
  updater.install()
  clock.pass(60_000)
  expect(updater.state().installing).toBe(true)
  service.emit('error', new Error('Damaged'))
  expect(updater.state()).toMatchObject({ ready: true, installing: false, failed: true })
  updater.install()
  expect(updater.isRestarting()).toBe(false)
  expect(quit()).toBe(true)
  expect(updater.isRestarting()).toBe(true)
})

test('an update that something has removed is downloaded again', async () => {
  const { updater, service, download, downloadedFile } = startUpdater()
  download()
  rmSync(downloadedFile)
  updater.install()
  expect(service.quitAndInstall).not.toHaveBeenCalled()
  expect(updater.state()).toMatchObject({ ready: false, failed: true })
  await updater.check()
  expect(service.checkForUpdates).toHaveBeenCalled()
})
