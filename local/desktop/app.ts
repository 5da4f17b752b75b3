import { EventEmitter } from 'node:events'
import { existsSync, readFileSync } from 'node:fs'
import { dirname, join } from 'node:path'
import { createAppPaths } from './app-paths.ts'
import { closeBrowser } from './browser.ts'
import { dock } from './dock.ts'
import { options } from './options.ts'
import { takeInstanceLock } from './single-instance.ts'
import { createEvent, type MembersOf } from './stand-in.ts'
import { windows } from './windows.ts'

type ReadyEvent = { resolve: () => void; promise: Promise<void> }

class App extends EventEmitter implements MembersOf<Electron.App> {
  readonly isPackaged = options.packaged
  readonly dock = options.mac || process.platform === 'darwin' ? dock : undefined
  /** What the app told the system about itself. */
  readonly registered = {
    protocols: [] as string[],
    appUserModelId: '',
    activationPolicy: '',
    loginItem: { openAtLogin: false } as Electron.Settings,
    relaunch: undefined as string[] | undefined,
  }
  readonly #appFolder = findAppFolder(options.main)
  readonly #package = JSON.parse(readFileSync(join(this.#appFolder, 'package.json'), 'utf8'))
  readonly #paths = createAppPaths(() => this.getName())
  readonly #ready: ReadyEvent = Promise.withResolvers<void>()
  #name: string = this.#package.productName ?? this.#package.name
  #phase: 'loading' | 'ready' | 'quitting' | 'ended' = 'loading'
  #isReady = false
  #releaseLock: (() => void) | undefined

  get name() {
    return this.#name
  }

  set name(name) {
    this.#name = name
  }

  getName() {
    return this.#name
  }

  setName(name: string) {
    this.#name = name
  }

  getVersion(): string {
    return this.#package.version ?? ''
  }

  getAppPath() {
    return this.#appFolder
  }

  getPath(name: Parameters<Electron.App['getPath']>[0]) {
    return this.#paths.get(name)
  }

  setPath(name: string, path: string) {
    this.#paths.set(name as Parameters<Electron.App['getPath']>[0], path)
  }

  getLocale() {
    return Intl.DateTimeFormat().resolvedOptions().locale
  }

  getPreferredSystemLanguages() {
    return [this.getLocale()]
  }

  /** Called when the app's code has loaded. */
  start() {
    if (this.#phase !== 'loading') return
    this.#phase = 'ready'
    this.#isReady = true
    this.emit('will-finish-launching')
    this.emit('ready', createEvent(), {})
    this.#ready.resolve()
  }

  isReady() {
    return this.#isReady
  }

  whenReady() {
    return this.#ready.promise
  }

  quit() {
    if (this.#phase === 'quitting' || this.#phase === 'ended') return
    const event = createEvent()
    this.emit('before-quit', event)
    if (event.defaultPrevented) return
    this.#phase = 'quitting'
    for (const window of windows.all()) if (!window.isDestroyed()) window.close()
    this.afterWindowClosed()
  }

  /** A window refused to close: the app doesn't quit after all. */
  keepRunning() {
    if (this.#phase === 'quitting') this.#phase = 'ready'
  }

  afterWindowClosed() {
    if (windows.all().length > 0) return
    if (this.#phase === 'quitting') {
      const event = createEvent()
      this.emit('will-quit', event)
      if (event.defaultPrevented) this.#phase = 'ready'
      else this.exit(0)
    } else if (this.#phase === 'ready' && !this.emit('window-all-closed')) {
      this.quit()
    }
  }

  exit(code = 0) {
    if (this.#phase === 'ended') return
    this.#phase = 'ended'
    for (const window of windows.all()) window.destroy()
    this.emit('quit', createEvent(), code)
    void closeBrowser().finally(() => {
      this.#releaseLock?.()
      process.exit(code)
    })
  }

  /** Electron starts the app once more after this process has ended. Here that is only noted. */
  relaunch({ args = process.argv.slice(1) }: Electron.RelaunchOptions = {}) {
    this.registered.relaunch = args
    console.log('The app will start again:', args.join(' '))
  }

  requestSingleInstanceLock(additionalData: Record<string, unknown> = {}) {
    if (this.#releaseLock) return true
    const launch = { argv: process.argv, workingDirectory: process.cwd(), additionalData }
    this.#releaseLock = takeInstanceLock(this.getPath('userData'), launch, async (other) => {
      await this.whenReady()
      this.emit('second-instance', createEvent(), other.argv, other.workingDirectory, other.additionalData)
    })
    return !!this.#releaseLock
  }

  focus() {
    windows.all()[0]?.focus()
  }

  setAsDefaultProtocolClient(protocol: string) {
    this.registered.protocols.push(protocol)
    return true
  }

  setAppUserModelId(id: string) {
    this.registered.appUserModelId = id
  }

  setActivationPolicy(policy: 'regular' | 'accessory' | 'prohibited') {
    this.registered.activationPolicy = policy
  }

  setLoginItemSettings(settings: Electron.Settings) {
    this.registered.loginItem = settings
  }
}

function findAppFolder(main = import.meta.filename): string {
  const folder = dirname(main)
  return existsSync(join(folder, 'package.json')) ? folder : findAppFolder(folder)
}

export const app = new App()
