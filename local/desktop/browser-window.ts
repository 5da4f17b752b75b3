import { EventEmitter } from 'node:events'
import { app } from './app.ts'
import { openPage } from './browser.ts'
import { options as runOptions } from './options.ts'
import { asElectron, createEvent, type MembersOf, markDestroyed } from './stand-in.ts'
import { WebContents } from './web-contents.ts'
import { ContentView } from './web-contents-view.ts'
import { windows } from './windows.ts'

let lastId = 0

/** A window: the state that the app gives it, around the page of a real Chromium. */
export class BrowserWindow extends EventEmitter implements MembersOf<Electron.BrowserWindow> {
  readonly id = ++lastId
  /** The page itself, for the stand-in's own use: it can still be read when the window is gone. */
  readonly contents: WebContents
  readonly overlays = new ContentView()
  #title: string
  #bounds: Electron.Rectangle
  #isVisible = false
  #isMinimized = false
  #isFullScreen = false
  #isDestroyed = false

  constructor(options: Electron.BrowserWindowConstructorOptions = {}) {
    super()
    if (!app.isReady()) throw new Error('Cannot create BrowserWindow before app is ready')
    const { width = 800, height = 600, x = 0, y = 0, title = app.getName(), show = true } = options
    this.#title = title
    this.#bounds = { x, y, width, height }
    this.contents = new WebContents(() => openPage(app.getPath('userData')), options.webPreferences)
    this.contents.page.catch((error) => {
      console.error(error instanceof Error ? error.message : error)
      app.exit(1)
    })
    this.contents.once('dom-ready', () => this.#isDestroyed || this.emit('ready-to-show', createEvent()))
    this.contents.on('dom-ready', () => this.#isDestroyed || this.#tellFocus())
    this.contents.once('page-closed', () => {
      if (this.#isDestroyed) return
      this.close()
      // The app only meant to hide it, but here no tray could bring it back.
      if (!this.#isDestroyed) app.quit()
    })
    this.#applyBounds()
    windows.add(this)
    app.emit('web-contents-created', createEvent(), this.contents)
    app.emit('browser-window-created', createEvent(), this)
    if (show) this.show()
    else this.#applyVisibility()
  }

  get webContents() {
    return asElectron<Electron.WebContents>(this.contents)
  }

  get contentView() {
    return asElectron<Electron.View>(this.overlays)
  }

  loadURL(url: string) {
    return this.contents.loadURL(url)
  }

  loadFile(path: string, options?: Electron.LoadFileOptions) {
    return this.contents.loadFile(path, options)
  }

  close() {
    const event = createEvent()
    this.emit('close', event)
    if (event.defaultPrevented) app.keepRunning()
    else this.destroy()
  }

  destroy() {
    if (this.#isDestroyed) return
    this.#isDestroyed = true
    const closed = this.contents.destroy()
    this.emit('closed', createEvent())
    markDestroyed(this)
    windows.remove(this)
    void closed.then(() => app.afterWindowClosed())
  }

  isDestroyed() {
    return this.#isDestroyed
  }

  show() {
    this.showInactive()
    this.focus()
  }

  showInactive() {
    if (this.#isVisible) return
    this.#isVisible = true
    this.#applyVisibility()
    this.emit('show', createEvent())
  }

  hide() {
    if (!this.#isVisible) return
    if (this.#isFullScreen) console.error('A Mac shows a black screen where a full-screen window is hidden.')
    if (this.isFocused()) this.blur()
    this.#isVisible = false
    this.#applyVisibility()
    this.emit('hide', createEvent())
  }

  isVisible() {
    return this.#isVisible
  }

  focus() {
    if (!this.#isVisible || windows.focused === this) return
    windows.focused?.blur()
    windows.focused = this
    this.#tellFocus()
    this.emit('focus', createEvent())
    app.emit('browser-window-focus', createEvent(), this)
  }

  blur() {
    const { focused } = windows
    // Windows hands the keyboard on to another window, also when this one hasn't got it.
    const takesAny = runOptions.windows && this.#isVisible
    if (!focused || (focused !== this && !takesAny)) return
    windows.focused = undefined
    focused.#tellFocus()
    focused.emit('blur', createEvent())
    app.emit('browser-window-blur', createEvent(), focused)
  }

  isFocused() {
    return windows.focused === this
  }

  setFocusable() {
    if (runOptions.windows) this.blur()
  }

  minimize() {
    if (this.#isMinimized) return
    if (this.isFocused()) this.blur()
    this.#isMinimized = true
    this.#applyVisibility()
    this.emit('minimize', createEvent())
  }

  restore() {
    if (!this.#isMinimized) return
    this.#isMinimized = false
    this.#applyVisibility()
    this.emit('restore', createEvent())
    this.focus()
  }

  isMinimized() {
    return this.#isMinimized
  }

  isFullScreen() {
    return this.#isFullScreen
  }

  /** Takes its time, as the system's animation does. */
  setFullScreen(isFullScreen: boolean) {
    setTimeout(() => {
      if (this.#isDestroyed || this.#isFullScreen === isFullScreen) return
      this.#isFullScreen = isFullScreen
      this.emit(isFullScreen ? 'enter-full-screen' : 'leave-full-screen', createEvent())
    })
  }

  getTitle() {
    return this.#title
  }

  setTitle(title: string) {
    this.#title = title
  }

  getBounds() {
    return { ...this.#bounds }
  }

  setBounds(bounds: Partial<Electron.Rectangle>) {
    this.#bounds = { ...this.#bounds, ...bounds }
    this.#applyBounds()
    this.emit('resize', createEvent())
  }

  /** What the app asked of the window beside its place, by the name of the method. */
  readonly asked: Record<string, unknown[]> = {}
  readonly #ask =
    (name: string) =>
    (...args: unknown[]) => {
      this.asked[name] = args
    }
  setIgnoreMouseEvents = this.#ask('setIgnoreMouseEvents')
  setAlwaysOnTop = this.#ask('setAlwaysOnTop')
  setContentProtection = this.#ask('setContentProtection')
  /** On a Mac only apps without a place in the Dock float over others' full screens, so this takes it away. */
  setVisibleOnAllWorkspaces(_isVisible: boolean, options: Electron.VisibleOnAllWorkspacesOptions = {}) {
    if (options.skipTransformProcessType) return
    if (options.visibleOnFullScreen) app.dock?.hide()
    else void app.dock?.show()
  }
  getContentSize() {
    return [this.#bounds.width, this.#bounds.height]
  }

  /** Chromium lets every page that is driven believe it has the focus, hidden ones too. */
  #tellFocus() {
    const isFocused = windows.focused === this
    this.#control((page) =>
      page.evaluate((isFocused) => {
        if (document.hasFocus() === isFocused) return
        document.hasFocus = () => isFocused
        window.dispatchEvent(new Event(isFocused ? 'focus' : 'blur'))
      }, isFocused),
    )
  }

  #applyBounds() {
    const { width, height } = this.#bounds
    this.#control(async (page) => {
      if (runOptions.headless) await page.setViewportSize({ width, height })
      else await setWindowBounds(page, this.#bounds)
    })
  }

  #applyVisibility() {
    if (runOptions.headless) return
    const isShown = this.#isVisible && !this.#isMinimized
    this.#control((page) => setWindowBounds(page, { windowState: isShown ? 'normal' : 'minimized' }))
  }

  #control(action: (page: Awaited<WebContents['page']>) => Promise<void>) {
    // A window that has closed in the meantime needs no new place.
    void this.contents.page.then(action).catch(() => {})
  }
}

async function setWindowBounds(
  page: Awaited<WebContents['page']>,
  { x, y, ...bounds }: Partial<Electron.Rectangle> & { windowState?: 'normal' | 'minimized' },
) {
  const session = await page.context().newCDPSession(page)
  const { windowId } = await session.send('Browser.getWindowForTarget')
  await session.send('Browser.setWindowBounds', { windowId, bounds: { left: x, top: y, ...bounds } })
  await session.detach()
}
