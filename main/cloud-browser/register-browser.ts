import type { BrowserWindow, WebContentsView } from 'electron'
import { type Clock, systemClock } from '../clock.ts'
import { allowOnly } from '../page-permissions.ts'
import type { Program } from '../program.ts'
import { t } from '../texts.ts'
import { connectViewer } from './connect-viewer.ts'
import { catchFirstClick } from './first-click.ts'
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

const partition = 'korvel-bots-computer'
const previewInterval = 500
const configPatience = 10_000
/** For the page to give a browser back before the app ends. What takes longer is made up for at the next start. */
const leavingTime = 1_000

/** Shows a bot's cloud computer in the main window: small, to watch, or to control. */
export function registerBrowser(
  { electron, addresses: { apiUrl }, mainWindow, messages }: Program,
  { clock = systemClock, fetch = globalThis.fetch }: { clock?: Clock; fetch?: typeof globalThis.fetch } = {},
) {
  let current: Viewer | undefined
  /** Changes with every opening and closing: what an earlier one still waits for is over. */
  let generation = 0

  // A remote screen gets neither camera nor microphone.
  allowOnly(electron.session.fromPartition(partition), [
    'clipboard-read',
    'clipboard-sanitized-write',
    'fullscreen',
    'pointerLock',
  ])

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
      const connected = connectViewer(view.webContents, clock, () => {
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
    window.contentView.addChildView(view)
    viewer.isAttached = true
    resize(viewer)
  }

  function createViewer(window: BrowserWindow, origin: string): Viewer {
    const view = new electron.WebContentsView({
      webPreferences: {
        partition,
        nodeIntegration: false,
        contextIsolation: true,
        sandbox: true,
        backgroundThrottling: false,
      },
    })
    view.setBackgroundColor('#101010')
    view.setBorderRadius(8)
    const contents = view.webContents
    const page = viewerPage(contents)
    const ending = new AbortController()

    contents.setWindowOpenHandler(() => ({ action: 'deny' }))
    contents.on('will-navigate', (event) => {
      if (URL.parse(event.url)?.origin !== origin) event.preventDefault()
    })
    contents.on('will-redirect', (event) => {
      if (URL.parse(event.url)?.origin !== origin) event.preventDefault()
    })
    contents.on('render-process-gone', () => {
      if (current === viewer) close({ notify: true })
    })
    // Escape ends watching. Under control all keys are the remote page's but F6, which leads to the page's buttons.
    contents.on('before-input-event', (event, { type, key }) => {
      if (key !== (viewer.isInteractive ? 'F6' : 'Escape')) return
      event.preventDefault()
      if (type !== 'keyDown') return
      if (viewer.isInteractive) window.webContents.focus()
      else messages.push('computer-collapsed')
    })

    const onResize = () => resize(viewer)
    // The window is only hidden, and its page goes on: whoever closes it has left the browser as well.
    const onLeave = () => {
      if (current === viewer && viewer.isExpanded) messages.push('computer-collapsed')
    }
    const onClosed = () => {
      if (current === viewer) close()
    }
    const owner = window.webContents
    window.on('resize', onResize)
    window.on('close', onLeave)
    // Windows shuts down, which no other event tells.
    window.on('query-session-end', onLeave)
    window.once('closed', onClosed)
    // A page that begins anew knows of no viewer, and nobody could take it from the window any more.
    owner.once('dom-ready', onClosed)
    owner.once('render-process-gone', onClosed)
    const stopPreviews = clock.every(
      previewInterval,
      keepFresh(() => viewer),
    )
    ending.signal.addEventListener('abort', () => {
      stopPreviews()
      if (window.isDestroyed()) return
      window.off('resize', onResize)
      window.off('close', onLeave)
      window.off('query-session-end', onLeave)
      window.off('closed', onClosed)
      owner.off('dom-ready', onClosed)
      owner.off('render-process-gone', onClosed)
    })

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
    return viewer
  }

  /** Large, the view follows the remote screen's shape; small, the page shows pictures of it. */
  function keepFresh(find: () => Viewer) {
    let isRunning = false
    return async () => {
      const viewer = find()
      if (isRunning || !viewer.isAttached) return
      isRunning = true
      if (viewer.isExpanded) await followShape(viewer)
      else await showPreview(viewer)
      isRunning = false
    }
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
    if (!isExpanded) return showPreview(viewer)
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
      return new Promise<void>((resolve) => void clock.after(leavingTime, resolve))
    },
  }
}
