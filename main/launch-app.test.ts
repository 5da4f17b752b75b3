/*
 * Starts the app on a double of Electron and checks what it does there: the windows it opens, the
 * handlers it registers and the calls it makes. launch builds the double, runs launchApp and
 * returns the recorders; the tests then emit the events that Electron would. Stored files go to a
 * real temporary folder that all launches within one test share, so a second launch finds what the
 * first one saved. The chosen language is module state and outlives a launch, which is why it is
 * reset after each test.
 */
import { EventEmitter } from 'node:events'
import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { fileURLToPath, pathToFileURL } from 'node:url'
import type { App, BrowserWindow, BrowserWindowConstructorOptions } from 'electron'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { desktopCalls } from '#bridge/contract.ts'
import { defaultBuildSettings } from '#common/build-settings.ts'
import { nativeImage, session, systemPreferences, Tray } from '#local/desktop/electron.ts'
import { launchApp } from './launch-app.ts'
import type { Electron } from './program.ts'
import { missingEquipment } from './recording/equipment/missing-equipment.ts'
import { getLocale, setLocale, t } from './texts.ts'

/**
 * The folder above this one; getAppPath returns it, so the paths of the page, the bridge and the
 * icon start there.
 */
const program = fileURLToPath(new URL('..', import.meta.url))
let folder: string
beforeEach(() => {
  folder = mkdtempSync(join(tmpdir(), 'launch-app-'))
})
afterEach(() => {
  rmSync(folder, { recursive: true })
  setLocale('en', {})
})

/**
 * Starts the app with the given surroundings and resolves once the part that waits for readiness
 * has run.
 */
async function launch({
  platform = 'linux' as NodeJS.Platform,
  env = {} as NodeJS.ProcessEnv,
  isPackaged = false,
  isFirst = true,
  webAppUrl = defaultBuildSettings.webAppUrl,
} = {}) {
  const app = Object.assign(new EventEmitter(), {
    isPackaged,
    // The same folder for whatever path is asked, so userData becomes a subfolder of it.
    getPath: () => folder,
    getAppPath: () => program,
    getVersion: () => '1.0.0',
    // The tests expect "de": the first preference is passed over, and the Austrian one is met by
    // plain German.
    getPreferredSystemLanguages: () => ['sr-RS', 'de-AT'],
    requestSingleInstanceLock: () => isFirst,
    whenReady: () => Promise.resolve(),
    setPath: vi.fn(),
    setName: vi.fn(),
    setAppUserModelId: vi.fn(),
    setAsDefaultProtocolClient: vi.fn(),
    setActivationPolicy: vi.fn(),
    setLoginItemSettings: vi.fn(),
    focus: vi.fn(),
    quit: vi.fn(),
    exit: vi.fn(),
  } satisfies Partial<App>)
  // Filled by the constructor below, in order of creation, so windows[0] is the first window the
  // app opened.
  const windows: (BrowserWindow & EventEmitter)[] = []
  const preferences: BrowserWindowConstructorOptions['webPreferences'][] = []
  const openExternal = vi.fn().mockResolvedValue(undefined)
  const permissions = { setPermissionCheckHandler: vi.fn(), setPermissionRequestHandler: vi.fn() }
  const Window = class extends EventEmitter {
    webContents = Object.assign(new EventEmitter(), {
      setWindowOpenHandler: () => {},
      mainFrame: 'the page',
      session: permissions,
      send: () => {},
    })
    /**
     * Reports a minimized window throughout, so bringing it forward has to restore it.
     */
    isMinimized = () => true
    isDestroyed = () => false
    isFullScreen = vi.fn(() => false)
    setFullScreen = vi.fn()
    hide = vi.fn()
    restore = vi.fn()
    show = vi.fn()
    focus = vi.fn()
    loadURL = vi.fn().mockResolvedValue(undefined)
    constructor({ webPreferences }: BrowserWindowConstructorOptions) {
      super()
      preferences.push(webPreferences)
      windows.push(this as unknown as BrowserWindow)
    }
  }
  // ipcMain.handle is this map's own set, so registering a handler files it under its channel and
  // call can run it without a renderer.
  const handlers = new Map<string, (event: object, ...args: unknown[]) => unknown>()
  const electron = {
    app,
    BrowserWindow: Window,
    ipcMain: { handle: handlers.set.bind(handlers) },
    Menu: { getApplicationMenu: () => null, buildFromTemplate: () => ({}) },
    shell: { openExternal },
    session,
    Tray,
    nativeImage,
    systemPreferences,
  } as unknown as Electron
  launchApp(electron, {
    env,
    platform,
    settings: { ...defaultBuildSettings, webAppUrl },
    createEquipment: missingEquipment,
  })
  // launchApp put its callback on a resolved promise first, so that callback runs before this line
  // continues.
  await app.whenReady()
  // The sender equals webContents.mainFrame above, so the call seems to come from the page's own
  // main frame.
  const call = (channel: string, ...args: unknown[]) =>
    handlers.get(channel)?.({ senderFrame: 'the page' }, ...args)
  return { app, windows, preferences, permissions, openExternal, channels: [...handlers.keys()], call }
}

test('answers exactly the calls that the bridge offers, in the system’s language', async () => {
  const { app, channels } = await launch()
  // Both lists are sorted, so a handler too many fails as much as one too few.
  expect(channels.sort()).toEqual(Object.values(desktopCalls).sort())
  expect(getLocale()).toBe('de')
  // A start that fails is caught and ends in app.exit(1), which would otherwise go unnoticed here.
  expect(app.exit).not.toHaveBeenCalled()
})

test('the page has nothing but its bridge, and no other page gets that', async () => {
  const { windows, preferences, openExternal } = await launch()
  // The list has one entry, so this also says that a single window was opened.
  expect(preferences).toMatchObject([{ sandbox: true, contextIsolation: true, nodeIntegration: false }])
  const preventDefault = vi.fn()
  const away = { url: 'https://example.com/', isMainFrame: true, preventDefault }
  // The page tries to go elsewhere: the navigation is stopped, and the address goes to the
  // system's browser instead.
  windows[0]?.webContents.emit('will-navigate', away as never)
  expect(preventDefault).toHaveBeenCalled()
  expect(openExternal).toHaveBeenCalledWith('https://example.com/')
})

test('the page may hear its user, but neither it nor what it embeds starts other programs', async () => {
  const { permissions } = await launch()
  // The app hands its handlers to the session; they are taken from the recorded calls and asked
  // directly.
  const [mayHave] = permissions.setPermissionCheckHandler.mock.lastCall ?? []
  const [mayGet] = permissions.setPermissionRequestHandler.mock.lastCall ?? []
  for (const [permission, isAllowed] of [
    ['media', true],
    ['openExternal', false],
  ]) {
    const answer = vi.fn()
    mayGet(null, permission, answer)
    // The check returns its verdict while the request passes it to a callback, hence the nested
    // list. Both must agree, or a page could be told one thing and get another.
    expect([mayHave(null, permission), answer.mock.lastCall]).toEqual([isAllowed, [isAllowed]])
  }
})

test('a build without a web app starts, and tells who wants to sign in', async () => {
  const { windows, call } = await launch({ webAppUrl: '' })
  expect(windows).toHaveLength(1)
  // Handlers resolve to an object with a value or an error, so a refusal arrives as data and not
  // as a rejection.
  expect(await call('auth-cancel')).toEqual({ value: undefined })
  expect(await call('auth-sign-in', { email: 'ada@example.com' })).toEqual({
    error: 'Browser sign-in URL is not configured for this build',
  })
})

test('the page chooses a language that exists, not the system’s, and the next start speaks it', async () => {
  const { call } = await launch()
  expect(await call('app-locale', 'system')).toEqual({ error: 'Invalid app locale' })
  expect(getLocale()).toBe('de')
  await call('app-locale', 'ja')
  expect(t('Settings…')).toBe('設定…')
  // Forgets the choice in memory, so the "ja" after the next launch can only come from the stored
  // file.
  setLocale('en', {})
  await launch()
  expect(getLocale()).toBe('ja')
})

test('a second launch ends at once and brings the first one’s window forward', async () => {
  // Without the instance lock launchApp returns before it creates a window.
  const second = await launch({ isFirst: false })
  expect(second.app.quit).toHaveBeenCalled()
  expect(second.windows).toEqual([])

  const { app, windows } = await launch()
  // The arguments hold no link, so this shows the window coming forward for a plain second launch.
  app.emit('second-instance', {}, ['Tandelo'])
  expect(windows[0]?.restore).toHaveBeenCalled()
  expect(windows[0]?.focus).toHaveBeenCalled()
  expect(app.focus).toHaveBeenCalledWith({ steal: true })
})

test('a window that is closed waits hidden; without one the app ends, except on a Mac', async () => {
  for (const platform of ['win32', 'darwin'] as const) {
    const { app, windows } = await launch({ platform })
    const preventDefault = vi.fn()
    // Closing is prevented and the window hidden, once each.
    windows[0]?.emit('close', { preventDefault })
    expect([preventDefault, windows[0]?.hide].map((each) => vi.mocked(each)?.mock.calls.length)).toEqual([
      1, 1,
    ])

    // Now the window is really gone. A second launch must not touch it any more, as the focus
    // check below shows.
    windows[0]?.emit('closed')
    app.emit('window-all-closed')
    expect(app.quit).toHaveBeenCalledTimes(platform === 'darwin' ? 0 : 1)
    app.emit('second-instance', {}, ['Tandelo'])
    expect(windows[0]?.focus).not.toHaveBeenCalled()
    app.emit('activate')
    // The first activation opens a new window and the second finds it, which makes two in total
    // with the one that closed.
    app.emit('activate')
    expect(windows).toHaveLength(2)
  }
})

test('a full screen on a Mac is left before its window hides', async () => {
  const { windows } = await launch({ platform: 'darwin' })
  const [window] = windows
  // Stays true for the whole test; what releases the hiding is the event, not a changed answer.
  vi.mocked(window?.isFullScreen)?.mockReturnValue(true)
  window?.emit('close', { preventDefault() {} })
  expect(window?.setFullScreen).toHaveBeenCalledWith(false)
  expect(window?.hide).not.toHaveBeenCalled()
  // Only this event hides the window; until then it has merely been asked to leave full screen.
  window?.emit('leave-full-screen')
  expect(window?.hide).toHaveBeenCalledOnce()
})

test('only an app that runs from its sources listens to its environment', async () => {
  const env = { TD_LIVE_TRANSCRIPTION_DEV: '1', ELECTRON_RENDERER_URL: 'http://localhost:5173' }
  const development = await launch({ env })
  expect(development.app.setName).toHaveBeenCalledWith('Tandelo Live (Dev)')
  expect(development.app.setPath).toHaveBeenCalledWith('userData', join(folder, 'Tandelo Live Prototype'))
  expect(development.windows[0]?.loadURL).toHaveBeenCalledWith('http://localhost:5173')

  // The same variables as before, but a packaged app ignores them: it loads its built page and
  // uses another userData folder, so the two kinds of build share no stored files.
  const installed = await launch({ env, isPackaged: true })
  expect(installed.app.setName).toHaveBeenCalledWith('Tandelo')
  expect(installed.app.setPath).toHaveBeenCalledWith('userData', join(folder, 'Korvel Bots'))
  expect(installed.windows[0]?.loadURL).toHaveBeenCalledWith(
    pathToFileURL(join(program, 'out/renderer/index.html')).href,
  )
})
