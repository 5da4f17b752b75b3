import { EventEmitter } from 'node:events'
import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import type { App, BrowserWindow } from 'electron'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { desktopCalls, servedMembers } from '#bridge/contract.ts'
import { defaultBuildSettings } from '#common/build-settings.ts'
import { type Electron, launchApp } from './launch-app.ts'
import { getLocale, setLocale } from './texts.ts'

let folder: string
beforeEach(() => {
  folder = mkdtempSync(join(tmpdir(), 'launch-app-'))
})
afterEach(() => {
  rmSync(folder, { recursive: true })
  setLocale('en')
})

async function launch({
  platform = 'linux' as NodeJS.Platform,
  env = {} as NodeJS.ProcessEnv,
  isPackaged = false,
  isFirst = true,
} = {}) {
  const app = Object.assign(new EventEmitter(), {
    isPackaged,
    getPath: () => folder,
    getAppPath: () => '/program',
    getPreferredSystemLanguages: () => ['sr-RS', 'de-AT'],
    requestSingleInstanceLock: () => isFirst,
    whenReady: () => Promise.resolve(),
    setPath: vi.fn(),
    setName: vi.fn(),
    setAppUserModelId: vi.fn(),
    setActivationPolicy: vi.fn(),
    setLoginItemSettings: vi.fn(),
    focus: vi.fn(),
    quit: vi.fn(),
    exit: vi.fn(),
  } satisfies Partial<App>)
  const windows: (BrowserWindow & EventEmitter)[] = []
  const Window = class extends EventEmitter {
    webContents = Object.assign(new EventEmitter(), { setWindowOpenHandler: () => {} })
    isMinimized = () => true
    restore = vi.fn()
    show = vi.fn()
    focus = vi.fn()
    loadURL = vi.fn().mockResolvedValue(undefined)
    constructor() {
      super()
      windows.push(this as unknown as BrowserWindow)
    }
  }
  const channels: string[] = []
  const electron = {
    app,
    BrowserWindow: Window,
    ipcMain: { handle: (channel: string) => void channels.push(channel) },
    Menu: { getApplicationMenu: () => null },
  } as unknown as Electron
  launchApp(electron, { env, platform, settings: defaultBuildSettings })
  await app.whenReady()
  return { app, windows, channels }
}

test('answers exactly the calls that the bridge offers, in the system’s language', async () => {
  const { app, channels } = await launch()
  const offered = servedMembers.filter((member) => member in desktopCalls)
  expect(channels.sort()).toEqual(offered.map((member) => Reflect.get(desktopCalls, member)).sort())
  expect(getLocale()).toBe('de')
  expect(app.exit).not.toHaveBeenCalled()
})

test('a second launch ends at once and brings the first one’s window forward', async () => {
  const second = await launch({ isFirst: false })
  expect(second.app.quit).toHaveBeenCalled()
  expect(second.windows).toEqual([])

  const { app, windows } = await launch()
  app.emit('second-instance')
  expect(windows[0]?.restore).toHaveBeenCalled()
  expect(windows[0]?.focus).toHaveBeenCalled()
  expect(app.focus).toHaveBeenCalledWith({ steal: true })
})

test('without a window the app ends, except on a Mac, where its icon opens a new one', async () => {
  for (const platform of ['win32', 'darwin'] as const) {
    const { app, windows } = await launch({ platform })
    windows[0]?.emit('closed')
    app.emit('window-all-closed')
    expect(app.quit).toHaveBeenCalledTimes(platform === 'darwin' ? 0 : 1)
    app.emit('second-instance')
    expect(windows[0]?.focus).not.toHaveBeenCalled()
    app.emit('activate')
    app.emit('activate')
    expect(windows).toHaveLength(2)
  }
})

test('only an app that runs from its sources listens to its environment', async () => {
  const env = { TD_LIVE_TRANSCRIPTION_DEV: '1', ELECTRON_RENDERER_URL: 'http://localhost:5173' }
  const development = await launch({ env })
  expect(development.app.setName).toHaveBeenCalledWith('Tandelo Live (Dev)')
  expect(development.app.setPath).toHaveBeenCalledWith('userData', join(folder, 'Tandelo Live Prototype'))
  expect(development.windows[0]?.loadURL).toHaveBeenCalledWith('http://localhost:5173')

  const installed = await launch({ env, isPackaged: true })
  expect(installed.app.setName).toHaveBeenCalledWith('Tandelo')
  expect(installed.app.setPath).toHaveBeenCalledWith('userData', join(folder, 'Korvel Bots'))
  expect(installed.windows[0]?.loadURL).toHaveBeenCalledWith('file:///program/out/renderer/desktop.html')
})
