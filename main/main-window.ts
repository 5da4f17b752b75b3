import type { App, BrowserWindow, BrowserWindowConstructorOptions } from 'electron'
import { type Clock, systemClock } from './clock.ts'
import { guardNavigation } from './navigation-guard.ts'
import { allowOnly } from './page-permissions.ts'

type MainWindowOptions = {
  app: Pick<App, 'focus'>
  BrowserWindow: new (options: BrowserWindowConstructorOptions) => BrowserWindow
  platform: NodeJS.Platform
  pageUrl: string
  /** The file of the script that gives the page its bridge. */
  bridgeScript: string
  iconFile: string
  /** Opens a link that leads away from the page. */
  follow: (address: string) => void
  /** The page has loaded and hears what is pushed to it. */
  onLoad: () => void
  clock?: Clock
}

/** A page that crashes at once again would keep the computer busy. */
const pauseAfterCrash = 60_000

/** The window that hosts the page. There is at most one; others that the app opens are not it. */
export function createMainWindow({
  app,
  BrowserWindow,
  platform,
  pageUrl,
  bridgeScript,
  iconFile,
  follow,
  onLoad,
  clock = systemClock,
}: MainWindowOptions) {
  let window: BrowserWindow | undefined
  /** Unknown until the window is opened for the first time. */
  let isQuitting: (() => boolean) | undefined

  function show() {
    // It should still be there; a user who asks for it gets it in any case.
    if (!window) return isQuitting && open(isQuitting)
    if (window.isMinimized()) window.restore()
    window.show()
    window.focus()
  }

  /** Closing hides the window until the app really ends: its page goes on working, and comes back as it was. */
  function open(endsApp: () => boolean) {
    isQuitting = endsApp
    const opened = new BrowserWindow({
      width: 1280,
      height: 840,
      minWidth: 880,
      minHeight: 600,
      backgroundColor: '#101010',
      icon: iconFile,
      acceptFirstMouse: true,
      autoHideMenuBar: true,
      ...(platform === 'darwin' && {
        titleBarStyle: 'hiddenInset' as const,
        trafficLightPosition: { x: 18, y: 19 },
      }),
      webPreferences: {
        preload: bridgeScript,
        nodeIntegration: false,
        contextIsolation: true,
        sandbox: true,
        // Timers of a hidden page keep their pace: messages arrive and meetings are recorded meanwhile.
        backgroundThrottling: false,
      },
    })
    window = opened
    opened.on('closed', () => {
      if (window === opened) window = undefined
    })
    opened.on('close', (event) => {
      if (endsApp()) return
      event.preventDefault()
      if (platform !== 'darwin' || !opened.isFullScreen()) return opened.hide()
      // Hidden at once, it would leave the black space of its own behind that a Mac gives to a full screen.
      opened.once('leave-full-screen', () => opened.hide())
      opened.setFullScreen(false)
    })
    const contents = opened.webContents
    guardNavigation(contents, { pageUrl, follow })
    // For voice input, for players, for copying, and for the viewer of office files, which also pastes.
    allowOnly(contents.session, ['media', 'fullscreen', 'clipboard-sanitized-write', 'clipboard-read'])
    const load = () => {
      if (opened.isDestroyed()) return
      opened.loadURL(pageUrl).catch((error) => console.error('Could not load the page.', error))
    }
    contents.on('did-finish-load', onLoad)
    let nextLoad = 0
    contents.on('render-process-gone', () => {
      // Nobody else would: every way back to the window shows the page that it has.
      clock.after(Math.max(0, nextLoad - clock.uptime()), load)
      nextLoad = Math.max(nextLoad, clock.uptime()) + pauseAfterCrash
    })
    load()
  }

  return {
    open,
    /** The window itself, while there is one. */
    window: () => window,
    /** The page in the window, while there is one. */
    page: () => window?.webContents,
    show,
    /** The user looks at the window's page, as far as one can tell: a bot's browser may lie over it. */
    isInFront: () =>
      !!window &&
      window.isFocused() &&
      window.isVisible() &&
      !window.isMinimized() &&
      !window.contentView.children.some((view) => view.getVisible()),
    /** Shows the window in front of other apps too. */
    bringToFront() {
      if (!window) return
      show()
      app.focus({ steal: true })
    },
  }
}

export type MainWindow = ReturnType<typeof createMainWindow>
