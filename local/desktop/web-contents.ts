import { EventEmitter } from 'node:events'
import { pathToFileURL } from 'node:url'
import type { CDPSession, Frame, Page } from 'playwright-core'
import type { PageRequest } from './bridge-runtime.ts'
import { createBridgeScript, receiveName, requestName } from './bridge-script.ts'
import { packValue, unpackValue } from './clone.ts'
import { IpcMain, ipcMain } from './ipc-main.ts'
import { type Session, session } from './session.ts'
import { asElectron, createEvent, type MembersOf, markDestroyed } from './stand-in.ts'

let lastId = 0
/** The page that has the keyboard. */
let focused: WebContents | undefined

type OpenHandler = Parameters<Electron.WebContents['setWindowOpenHandler']>[0]

/** The page of a window: a page of a real Chromium, whose navigations and calls this class decides. */
export class WebContents extends EventEmitter implements MembersOf<Electron.WebContents> {
  readonly id = ++lastId
  readonly session: Electron.Session
  /** Ready once the bridge is attached. Rejects when Chromium can't be started. */
  page: Promise<Page>
  /** Chromium's name for the page, once it is open. */
  pageId: string | undefined
  /** The page has finished its first load. */
  isLoaded = false
  readonly #ipc = new IpcMain()
  readonly #frames = new WeakMap<Frame, Electron.WebFrameMain>()
  readonly #mainFrame: Electron.WebFrameMain
  #openHandler: OpenHandler = () => ({ action: 'allow' })
  #openedPage: Page | undefined
  /** The app itself asked for the next navigation, so the app isn't asked about it. */
  #isOwnNavigation = false
  #isDestroyed = false
  /** One after the other, as they were made. */
  #input: Promise<void> = Promise.resolve()

  constructor(openPage: () => Promise<Page>, preferences: Electron.WebPreferences = {}) {
    super()
    this.session = preferences.session ?? session.fromPartition(preferences.partition ?? '')
    this.#mainFrame = this.#describeFrame(() => this.#openedPage?.mainFrame())
    this.page = this.#attach(openPage, preferences)
  }

  get mainFrame() {
    return this.#mainFrame
  }

  get ipc() {
    return asElectron<Electron.IpcMain>(this.#ipc)
  }

  isDestroyed() {
    return this.#isDestroyed
  }

  setWindowOpenHandler(handler: OpenHandler) {
    this.#openHandler = handler
  }

  send(channel: string, ...args: unknown[]) {
    const message = packValue({ channel, args })
    void this.page
      .then((page) =>
        page.evaluate(
          ([name, text]) => (Reflect.get(window, name) as ((text: string) => void) | undefined)?.(text),
          [receiveName, message] as const,
        ),
      )
      // The page that should have received it is gone: Electron drops such a message, too.
      .catch(() => {})
  }

  async loadURL(url: string) {
    const page = await this.page
    this.#isOwnNavigation = true
    try {
      const response = await page.goto(url, { timeout: 0 })
      if (!this.#isDestroyed)
        this.emit('did-navigate', createEvent(), url, response?.status() ?? -1, response?.statusText() ?? '')
    } catch (failure) {
      if (this.#isDestroyed) throw failure
      const reason =
        /net::(ERR_\w+)/.exec(String(failure))?.[1] ??
        (/interrupted/.test(String(failure)) ? 'ERR_ABORTED' : 'ERR_FAILED')
      const code = networkErrors[reason] ?? -2
      this.emit('did-fail-load', createEvent(), code, reason, url, true)
      throw Object.assign(new Error(`${reason} (${code}) loading '${url}'`), {
        code: reason,
        errno: code,
        url,
      })
    } finally {
      this.#isOwnNavigation = false
    }
  }

  loadFile(path: string, { hash = '', query, search }: Electron.LoadFileOptions = {}) {
    const address = { hash, search: search ?? `${new URLSearchParams(query)}` }
    return this.loadURL(Object.assign(pathToFileURL(path), address).href)
  }

  reload() {
    this.#isOwnNavigation = true
    void this.page
      .then((page) => page.reload({ timeout: 0 }))
      // Another navigation, or the window's end, came in between.
      .catch(() => {})
      .finally(() => {
        this.#isOwnNavigation = false
      })
  }

  async executeJavaScript(code: string) {
    return (await this.page).evaluate(code)
  }

  /** Tells of every new title, as Electron does of each page. Only views are asked for it so far. */
  tellTitles() {
    // Nothing is loaded before, or the first title could be missed.
    this.page = this.page.then(async (page) => {
      await page.exposeFunction('tellTitle', (title: string) => {
        if (!this.#isDestroyed) this.emit('page-title-updated', createEvent(), title, true)
      })
      await page.addInitScript(() => {
        const tell = () =>
          (window as unknown as { tellTitle: (title: string) => void }).tellTitle(document.title)
        new MutationObserver(tell).observe(document, { subtree: true, childList: true, characterData: true })
      })
      return page
    })
    // A view that is closed at once has none.
    this.page.catch(() => {})
  }

  focus() {
    focused = this
  }

  isFocused() {
    return focused === this
  }

  /** Hands the page a click or a key that the app made up. */
  sendInputEvent(
    event: Electron.MouseInputEvent | Electron.MouseWheelInputEvent | Electron.KeyboardInputEvent,
  ) {
    if (!('x' in event)) return
    const { type, x, y } = event
    const use = async () => {
      const { mouse } = await this.page
      await mouse.move(x, y)
      if (type === 'mouseDown') await mouse.down()
      if (type === 'mouseUp') await mouse.up()
    }
    // A page that closes meanwhile gets nothing more.
    this.#input = this.#input.then(use).catch(() => {})
  }

  /** A person uses the mouse over the page. The app sees it first and may keep it. */
  useMouse(type: 'mouseDown' | 'mouseUp', { x, y }: { x: number; y: number }) {
    const event = createEvent()
    this.emit('before-mouse-event', event, { type, x, y, button: 'left' })
    if (!event.defaultPrevented) this.sendInputEvent({ type, x, y })
  }

  close() {
    void this.destroy()
  }

  /** Ends the page; called by the window that owns it. */
  async destroy() {
    if (this.#isDestroyed) return
    this.#isDestroyed = true
    this.emit('destroyed')
    const page = this.page
    markDestroyed(this)
    await page.then((page) => page.close()).catch(() => {})
  }

  async #attach(openPage: () => Promise<Page>, preferences: Electron.WebPreferences) {
    let bridgeScript: string
    try {
      bridgeScript = createBridgeScript(preferences)
    } catch (error) {
      console.error('Unable to load preload script:', error)
      bridgeScript = createBridgeScript({})
    }
    const page = await openPage()
    this.#openedPage = page
    await page.exposeBinding(requestName, ({ frame }, message: string) => this.#answer(frame, message))
    await page.addInitScript({ content: bridgeScript })
    await this.#guardNavigations(await page.context().newCDPSession(page))
    const isReal = () => !/^(about:blank|chrome-error:)/.test(page.url())
    page.on('domcontentloaded', () => isReal() && this.emit('dom-ready', createEvent()))
    page.on('load', () => {
      if (!isReal()) return
      this.isLoaded = true
      this.emit('did-finish-load', createEvent())
    })
    page.on('crash', () =>
      this.emit('render-process-gone', createEvent(), { reason: 'crashed', exitCode: 1 }),
    )
    page.on('close', () => this.emit('page-closed'))
    return page
  }

  /** Holds every navigation until the app's listeners have seen it, so that a prevented one never starts. */
  async #guardNavigations(session: CDPSession) {
    const { targetInfo } = await session.send('Target.getTargetInfo')
    // A page's main frame has the name of the page itself.
    this.pageId = targetInfo.targetId
    session.on('Fetch.requestPaused', ({ requestId, request, frameId, redirectedRequestId }) => {
      const url = request.url + (request.urlFragment ?? '')
      const isPrevented = frameId === this.pageId && this.#isNavigationPrevented(url, !!redirectedRequestId)
      const decision = isPrevented
        ? session.send('Fetch.failRequest', { requestId, errorReason: 'Aborted' })
        : session.send('Fetch.continueRequest', { requestId })
      // The page may have left or closed in the meantime.
      decision.catch(() => {})
    })
    await session.send('Fetch.enable', { patterns: [{ resourceType: 'Document' }] })
  }

  #isNavigationPrevented(url: string, isRedirect: boolean) {
    if (!isRedirect && this.#isOwnNavigation) {
      this.#isOwnNavigation = false
      return false
    }
    const details = { url, isSameDocument: false, isMainFrame: true, frame: this.#mainFrame }
    const event = createEvent(details)
    this.emit(isRedirect ? 'will-redirect' : 'will-navigate', event, url, false, true)
    return event.defaultPrevented
  }

  async #answer(frame: Frame, message: string) {
    const request = unpackValue(message) as PageRequest
    if (request.kind === 'open') return this.#openWindow(frame, request)

    const senderFrame =
      frame === this.#openedPage?.mainFrame() ? this.#mainFrame : this.#describeFrame(() => frame, frame)
    if (request.kind === 'media') {
      const own = this.session as unknown as Session
      return packValue({
        result: await own.grant(asElectron<Electron.WebContents>(this), senderFrame, request),
      })
    }
    const { channel, args } = request
    const event = createEvent({ sender: asElectron<Electron.WebContents>(this), senderFrame, type: 'frame' })
    if (request.kind === 'send') {
      this.#ipc.emit(channel, event, ...args)
      ipcMain.emit(channel, event, ...args)
      return
    }
    const handler = this.#ipc.handlers.get(channel) ?? ipcMain.handlers.get(channel)
    try {
      if (!handler) throw new Error(`No handler registered for '${channel}'`)
      return packValue({ result: await handler(event as unknown as Electron.IpcMainInvokeEvent, ...args) })
    } catch (error) {
      console.error(`Error occurred in handler for '${channel}':`, error)
      return packValue({ error: String(error) })
    }
  }

  #openWindow(frame: Frame, { url, frameName, features, disposition }: PageRequest & { kind: 'open' }) {
    const referrer = { url: frame.url(), policy: 'strict-origin-when-cross-origin' as const }
    const { action } = this.#openHandler({ url, frameName, features, disposition, referrer })
    if (action === 'allow') console.error(`The stand-in for Electron opens no window for a page: ${url}`)
  }

  #describeFrame(find: () => Frame | undefined, known?: Frame): Electron.WebFrameMain {
    const existing = known && this.#frames.get(known)
    if (existing) return existing
    const mainFrame = () => this.#mainFrame
    const described = asElectron<Electron.WebFrameMain>({
      get url() {
        return find()?.url() ?? ''
      },
      get origin() {
        const url = find()?.url() ?? ''
        return URL.canParse(url) ? new URL(url).origin : 'null'
      },
      get top() {
        return mainFrame()
      },
      get parent() {
        return known ? mainFrame() : null
      },
    })
    if (known) this.#frames.set(known, described)
    return described
  }
}

/** Chromium's numbers for what local runs meet. */
const networkErrors: Record<string, number> = {
  ERR_ABORTED: -3,
  ERR_FILE_NOT_FOUND: -6,
  ERR_CONNECTION_REFUSED: -102,
  ERR_NAME_NOT_RESOLVED: -105,
  ERR_INTERNET_DISCONNECTED: -106,
}
