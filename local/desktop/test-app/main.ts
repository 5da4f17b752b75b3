/** A small app that uses what the stand-in offers: `desktop.test.ts` looks at it from outside. */
import { join } from 'node:path'
import { app, BrowserWindow, ipcMain, Menu, MenuItem, shell } from 'electron'

const received: unknown[] = []

app.setPath('userData', join(app.getPath('appData'), 'Test App'))
if (!app.requestSingleInstanceLock()) app.quit()
app.on('second-instance', (_event, argv) => received.push(argv.slice(2)))
app.on('open-url', (event, url) => {
  event.preventDefault()
  received.push(url)
})

app.whenReady().then(async () => {
  const window = new BrowserWindow({
    width: 700,
    height: 500,
    webPreferences: {
      preload: join(import.meta.dirname, 'window.cjs'),
      additionalArguments: ['--colour=blue'],
    },
  })
  let mayClose = false
  app.on('before-quit', () => {
    mayClose = true
  })
  window.on('close', (event) => {
    if (mayClose) return
    event.preventDefault()
    window.hide()
  })

  ipcMain.handle('echo', (_event, value) => value)
  ipcMain.handle('describe', (_event, value) => Object.prototype.toString.call(value))
  ipcMain.handle('fail', () => {
    throw new TypeError('No such bot')
  })
  ipcMain.handle('is-main-frame', (event) => event.senderFrame === window.webContents.mainFrame)
  ipcMain.handle('received', () => received)

  const keepInside = (event: Electron.Event, url: string) => {
    if (/\/(inside|moved|file\.html)$/.test(url)) return
    event.preventDefault()
    void shell.openExternal(url)
  }
  window.webContents.on('will-navigate', keepInside)
  window.webContents.on('will-redirect', keepInside)
  window.webContents.setWindowOpenHandler(({ url }) => {
    void shell.openExternal(url)
    return { action: 'deny' }
  })

  const menu = Menu.getApplicationMenu()
  const settings = new Menu()
  settings.append(
    new MenuItem({
      label: 'Settings…',
      click: () => window.webContents.send('open-settings', { tab: 'general' }),
    }),
  )
  menu?.append(new MenuItem({ label: 'Test', submenu: settings }))
  Menu.setApplicationMenu(menu)
  await window.loadURL(process.env.TEST_PAGE ?? '')
})
