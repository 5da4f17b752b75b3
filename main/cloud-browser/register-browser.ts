import type { BrowserWindow, WebContentsView } from 'electron'
import { systemClock } from '../clock.ts'
import type { Program } from '../program.ts'
import { t } from '../texts.ts'
import { connectViewer } from './connect-viewer.ts'
import { catchFirstClick } from './first-click.ts'
import { createRemoteView } from './remote-view.ts'
import { usualRatio, viewerBounds } from './viewer-bounds.ts'
import { type ViewerPage, viewerPage } from './viewer-page.ts'

/** The one view that shows a bot's cloud computer over the window. */
type Viewer = {
  view: WebContentsView
  window: BrowserWindow
  page: ViewerPage
  firstClick: ReturnType<typeof catchFirstClick>
  /** Connected and laid over the window. */
  isAttached: boolean
  isExpanded: boolean
  /** The user controls the remote screen; otherwise they watch. */
  isInteractive: boolean
  handoff: boolean
  aspectRatio: number
  end: () => void
}

const previewInterval = 500
const configPatience = 10_000
/** For the page to give a browser back before the app ends. What takes longer is made up for at the next start. */
const leavingTime = 1_000

/** Shows a bot's cloud computer in the main window: small, to watch, or to control. */
export function registerBrowser({ electron, addresses: { apiUrl }, mainWindow, messages }: Program) {
  let current: Viewer | undefined
  /** Changes with every opening and closing: what an earlier one still waits for is over. */
  let generation = 0

  function close({ notify = false } = {}) {
    generation += 1
    const closed = current
    current = undefined
    if (!closed) return
    const { view, window, isAttached, end } = closed
    end()
    const contents = view.webContents as typeof view.webContents | undefined
    if (!window.isDestroyed()) {
      const hadFocus = contents?.isFocused()
      if (isAttached) window.contentView.removeChildView(view)
      if (hadFocus) window.webContents.focus()
      if (notify) messages.push('computer-closed')
    }
    // A view outlives its window, and may have lost its page by itself.
    if (contents && !contents.isDestroyed()) contents.close()
  }

  async function readTrustedOrigin() {
    const answer = await fetch(`${apiUrl}/config`, { signal: AbortSignal.timeout(configPatience) })
    if (!answer.ok) throw new Error(t('Browser configuration unavailable'))
    const config = (await answer.json()) as { file_service_url?: string } | null
    return new URL(config?.file_service_url || apiUrl).origin
  }

  async function open(address: string) {
    const window = mainWindow.window()
    if (!window) throw new Error(t('Browser window unavailable'))
    close()
    const own = generation
    const requireCurrent = () => {
      if (own !== generation || window.isDestroyed()) throw new Error(t('Browser closed'))
    }
    const origin = await readTrustedOrigin()
    const url = URL.parse(address)
    if (url?.origin !== origin || url.pathname !== '/computer/open') {
      throw new Error(t('Invalid Browser connection'))
    }
    requireCurrent()

    const viewer = createViewer(window, origin)
    current = viewer
    const { view, page } = viewer
    try {
      const connected = connectViewer(view.webContents, () => {
        if (current === viewer) close({ notify: viewer.isAttached })
      })
      const loaded = view.webContents.loadURL(url.href).catch((cause) => {
        requireCurrent()
        // The page shows what it is told, and the cause names the address, with its key.
        throw new Error(t('Browser disconnected. Please retry.'), { cause })
      })
      // A page that never ends to load is given up like one that never connects.
      await Promise.all([loaded, connected])
      requireCurrent()
      viewer.aspectRatio = (await page.aspectRatio()) ?? viewer.aspectRatio
      requireCurrent()
    } catch (error) {
      if (current === viewer) close()
      throw error
    }
    view.setVisible(false)
    const isWriting = window.webContents.isFocused()
    window.contentView.addChildView(view)
    // Electron gives the keyboard to whatever is added. This one may begin by itself, while its user writes.
    if (isWriting) window.webContents.focus()
    viewer.isAttached = true
    resize(viewer)
  }

  function createViewer(window: BrowserWindow, origin: string): Viewer {
    const view = createRemoteView(electron, origin)
    const contents = view.webContents
    const page = viewerPage(contents)
    const ending = new AbortController()
    const viewer: Viewer = {
      view,
      window,
      page,
      firstClick: catchFirstClick(contents, {
        page,
        isWatching: () => current === viewer && viewer.isExpanded && !viewer.isInteractive,
        bounds: () => view.getBounds(),
        requestControl: () => messages.push('computer-takeover'),
      }),
      isAttached: false,
      isExpanded: false,
      isInteractive: false,
      handoff: false,
      aspectRatio: usualRatio,
      end: () => ending.abort(),
    }
    const closeThis = (options?: { notify: boolean }) => {
      if (current === viewer) close(options)
    }

    contents.on('render-process-gone', () => closeThis({ notify: true }))
    // Escape ends watching. Under control all keys are the remote page's but F6, which leads to the page's buttons.
    contents.on('before-input-event', (event, { type, key }) => {
      if (key !== (viewer.isInteractive ? 'F6' : 'Escape')) return
      event.preventDefault()
      if (type !== 'keyDown') return
      if (viewer.isInteractive) window.webContents.focus()
      else messages.push('computer-collapsed')
    })

    /** The window outlives the viewer. */
    function follow(emitter: NodeJS.EventEmitter, event: string, act: () => void) {
      emitter.on(event, act)
      ending.signal.addEventListener('abort', () => window.isDestroyed() || emitter.off(event, act))
    }
    follow(window, 'resize', () => resize(viewer))
    // The window is only hidden, and its page goes on: whoever closes it has left the browser as well. So has who shuts
    // Windows down, which only the second event tells.
    for (const event of ['close', 'query-session-end'])
      follow(window, event, () => viewer.isExpanded && messages.push('computer-collapsed'))
    follow(window, 'closed', () => closeThis())
    // A page that begins anew knows of no viewer, and nobody could take it from the window any more.
    for (const event of ['dom-ready', 'render-process-gone'])
      follow(window.webContents, event, () => closeThis())
    ending.signal.addEventListener('abort', keepFresh(viewer))
    return viewer
  }

  /** Large, the view follows the remote screen's shape; small, the page shows pictures of it. */
  function keepFresh(viewer: Viewer) {
    let isRunning = false
    return systemClock.every(previewInterval, async () => {
      if (isRunning || !viewer.isAttached) return
      isRunning = true
      if (viewer.isExpanded) await followShape(viewer)
      else await showPreview(viewer)
      isRunning = false
    })
  }

  async function followShape(viewer: Viewer) {
    const ratio = await viewer.page.aspectRatio()
    if (current !== viewer) return
    viewer.aspectRatio = ratio ?? viewer.aspectRatio
    resize(viewer)
  }

  async function showPreview(viewer: Viewer) {
    const picture = await viewer.page.preview()
    if (picture && current === viewer) messages.push('computer-preview', picture)
  }

  function resize({ view, window, aspectRatio, handoff }: Viewer) {
    if (window.isDestroyed()) return
    const [width = 0, height = 0] = window.getContentSize()
    view.setBounds(viewerBounds([width, height], aspectRatio, handoff))
  }

  async function setExpanded(isExpanded: boolean, isInteractive = false, handoff = false) {
    const viewer = current?.isAttached ? current : undefined
    if (!viewer) {
      if (isExpanded) throw new Error(t('Browser disconnected. Click the preview to reconnect.'))
      return close()
    }
    const { view, window, page, firstClick } = viewer
    viewer.isExpanded = isExpanded === true
    viewer.isInteractive = viewer.isExpanded && isInteractive === true
    viewer.handoff = handoff === true
    const wantsControl = viewer.isInteractive
    if (!wantsControl) firstClick.forget()
    if (!isExpanded) {
      view.setVisible(false)
      window.webContents.focus()
    }
    try {
      await page.setInteractive(wantsControl)
    } catch (error) {
      if (current === viewer) close({ notify: true })
      if (isExpanded) throw error
      return
    }
    if (!isExpanded) {
      // Nobody waits for the picture: the page gives the browser back first, and the app may be about to end.
      void showPreview(viewer)
      return
    }
    await followShape(viewer)
    // Another wish may have come meanwhile.
    if (current !== viewer || !viewer.isExpanded) return
    view.setVisible(true)
    if (wantsControl) view.webContents.focus()
    else window.webContents.focus()
    if (wantsControl) await firstClick.replay(() => current === viewer && viewer.isInteractive)
  }

  messages.answer('open-computer', open)
  messages.answer('set-computer-expanded', setExpanded)
  messages.answer('close-computer', () => close())

  return {
    /** Ends the user's control before the app ends: their bot couldn't go on. Undefined when they have none. */
    leaveBrowser() {
      if (!current?.isInteractive) return
      current.window.close()
      return new Promise<void>((resolve) => void systemClock.after(leavingTime, resolve))
    },
  }
}
