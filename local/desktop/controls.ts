import { messageOf } from '#common/message-of.ts'
import { app } from './app.ts'
import { readBrowserAddress } from './browser.ts'
import { dialogs } from './dialog.ts'
import { dockState } from './dock.ts'
import { clickMenuItem, Menu, readMenu } from './menu.ts'
import { notifications } from './notification.ts'
import { openedLinks } from './shell.ts'
import { createEvent } from './stand-in.ts'
import { trays } from './tray.ts'
import { windows } from './windows.ts'

/** What a person or the system can see of the app and do to it, beside its pages. */
const controls = {
  browserAddress: readBrowserAddress,
  windows: () =>
    windows.all().map((window) => ({
      id: window.id,
      title: window.getTitle(),
      bounds: window.getBounds(),
      isVisible: window.isVisible(),
      isFocused: window.isFocused(),
      isMinimized: window.isMinimized(),
      isLoaded: window.contents.isLoaded,
      pageId: window.contents.pageId,
    })),
  closeWindow: (id: number) =>
    windows
      .all()
      .find((window) => window.id === id)
      ?.close(),
  /** What lies over the pages of the windows. */
  views: () => allViews().map((view) => ({ bounds: view.getBounds(), isVisible: view.getVisible() })),
  /** A person presses the mouse over the uppermost view and lets it go, elsewhere if told so. */
  clickView: (from: { x: number; y: number }, to = from) => {
    const contents = allViews().at(-1)?.contents
    contents?.useMouse('mouseDown', from)
    contents?.useMouse('mouseUp', to)
  },
  /** What the page of the uppermost view says to a piece of code. */
  askView: (code: string) => allViews().at(-1)?.contents.executeJavaScript(code),
  pressKeyInView: (key: string) => {
    const event = createEvent()
    allViews().at(-1)?.contents.emit('before-input-event', event, { type: 'keyDown', key })
    return event.defaultPrevented
  },
  menus: () => readMenu(Menu.getApplicationMenu()),
  clickMenu: (path: string[]) => clickMenuItem(Menu.getApplicationMenu(), path),
  trays: () => [...trays].map(({ title, toolTip, menu }) => ({ title, toolTip, menu: readMenu(menu) })),
  clickTray: (path: string[] = []) => {
    const [tray] = trays
    if (path.length > 0) clickMenuItem(tray?.menu, path)
    else tray?.emit('click', createEvent())
  },
  notifications: () => [...notifications].map(({ title, body }) => ({ title, body })),
  clickNotification: (title: string, action?: number) =>
    [...notifications].find((notification) => notification.title === title)?.choose(action),
  dialogs: () => dialogs.map(({ kind, details }) => ({ kind, details: JSON.parse(JSON.stringify(details)) })),
  answerDialog: (answer: object) => dialogs[0]?.answer(answer),
  openedLinks: () => openedLinks,
  registered: () => ({ ...app.registered, dock: dockState }),
  /** The system hands the app a link, as macOS does. */
  openUrl: (url: string) => void app.emit('open-url', createEvent(), url),
  /** A click on the app's icon in the Dock. */
  activate: () => void app.emit('activate', createEvent(), windows.all().length > 0),
  quit: () => app.quit(),
  /** Ends the app without asking it. */
  exit: () => app.exit(1),
}

const allViews = () => windows.all().flatMap((window) => window.overlays.views)

export type Controls = typeof controls
export type ControlRequest = { id: number; name: keyof Controls; args: unknown[] }
export type ControlAnswer = { id: number; result?: unknown; error?: string }

/** Answers the test that started this process, and ends with it. */
export function serveDriver() {
  process.on('message', async ({ id, name, args }: ControlRequest) => {
    const answer = (content: Omit<ControlAnswer, 'id'>) =>
      process.connected && process.send?.({ id, ...content })
    try {
      const control = controls[name] as (...args: unknown[]) => unknown
      answer({ result: await control(...args) })
    } catch (error) {
      answer({ error: messageOf(error) })
    }
  })
  process.once('disconnect', () => app.exit(1))
}
