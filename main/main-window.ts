import type { App, BrowserWindow, BrowserWindowConstructorOptions } from 'electron'
import { guardNavigation } from './navigation-guard.ts'

export type MainWindowOptions = {
  app: Pick<App, 'focus'>
  BrowserWindow: new (options: BrowserWindowConstructorOptions) => BrowserWindow
  platform: NodeJS.Platform
  pageUrl: string
  /** The file of the script that gives the page its bridge. */
  bridgeScript: string
  iconFile: string
  /** Opens a link that leads away from the page. */
  follow: (address: string) => void
}

/** The window that hosts the page. There is at most one; others that the app opens are not it. */
export function createMainWindow({
  app,
  BrowserWindow,
  platform,
  pageUrl,
  bridgeScript,
  iconFile,
  follow,
}: MainWindowOptions) {
  let window: BrowserWindow | undefined

  /** On a Mac the app runs on without its window, which is then opened anew. */
  function show() {
    if (!window) return open()
    if (window.isMinimized()) window.restore()
    window.show()
    window.focus()
  }

  function open() {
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
    guardNavigation(opened.webContents, { pageUrl, follow })
    opened.loadURL(pageUrl).catch((error) => console.error('Could not load the page.', error))
  }

  return {
    open,
    /** The window itself, while there is one. */
    window: () => window,
    /** The page in the window, while there is one. */
    page: () => window?.webContents,
    show,
    /** The user looks at the window, as far as one can tell. */
    isInFront: () => !!window && window.isFocused() && window.isVisible() && !window.isMinimized(),
    /** Shows the window in front of other apps too. */
    bringToFront() {
      if (!window) return
      show()
      app.focus({ steal: true })
    },
  }
}

export type MainWindow = ReturnType<typeof createMainWindow>
