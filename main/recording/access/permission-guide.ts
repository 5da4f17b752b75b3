import type { BrowserWindow as Window } from 'electron'
import type { PermissionGuideChannels, RecordingPermission } from '#bridge/contract.ts'
import type { Clock } from '../../clock.ts'
import { readLines } from '../../lines.ts'
import type { Electron } from '../../program.ts'
import { getLocale } from '../../texts.ts'
import { createWindowMessages } from '../../window-messages.ts'
import type { CaptureHelper } from '../capture/capture-helper.ts'

const size = { width: 460, height: 160 }
const distance = 12
const longestStay = 10 * 60_000

/** One line of the helper that watches the system's settings. */
type SettingsWindow = {
  /** The app may record the screen. */
  video?: boolean
  settingsWindowPresent?: boolean
  /** Missing while the window can't be seen. */
  bounds?: { X: number; Y: number; Width: number; Height: number }
  reduceMotion?: boolean
}

export type PermissionGuide = {
  /** Opens the system's settings where the permission is granted, with a card beside it that shows how. */
  openRecordingSettings: (kind: RecordingPermission) => Promise<void>
  /** Takes the card away, if there is one. */
  closePermissionGuide: () => void
}

type Surroundings = {
  electron: Pick<Electron, 'app' | 'BrowserWindow' | 'ipcMain' | 'nativeImage' | 'screen' | 'shell'>
  platform: NodeJS.Platform
  clock: Clock
  helper: Pick<CaptureHelper, 'start'>
  /** The path of a file that comes with the program. */
  file: (path: string) => string
}

/** A Mac's user has to switch the app on in the system's settings. This card lies over them, and goes when that is done. */
export function createPermissionGuide(surroundings: Surroundings): PermissionGuide {
  const { electron, platform, clock, helper, file } = surroundings
  const { app, nativeImage, screen, shell } = electron
  let close = () => {}

  async function open(audio: boolean) {
    const guide = new electron.BrowserWindow({
      ...size,
      show: false,
      frame: false,
      transparent: true,
      hasShadow: false,
      resizable: false,
      webPreferences: {
        preload: file('out/bridge/permission-guide.cjs'),
        sandbox: true,
        contextIsolation: true,
      },
    })
    guide.setAlwaysOnTop(true, 'floating')
    // Without the last option a Mac takes the app out of the Dock, and its menu from the screen.
    guide.setVisibleOnAllWorkspaces(true, { visibleOnFullScreen: true, skipTransformProcessType: true })
    guide.webContents.setWindowOpenHandler(() => ({ action: 'deny' }))
    guide.webContents.on('will-navigate', (event) => event.preventDefault())

    const endings = [() => guide.destroy()]
    let isOpen = true
    const closeThis = () => {
      if (!isOpen) return
      isOpen = false
      for (const end of endings) end()
    }
    close = closeThis

    const messages = createWindowMessages<PermissionGuideChannels>({
      ...electron,
      page: () => (isOpen ? guide.webContents : undefined),
      refusal: () => undefined,
    })
    // Only an installed app has a bundle that can be dragged into the list.
    const bundle = app.isPackaged ? file('../../..') : undefined
    endings.push(
      messages.hear('permission-guide-close', closeThis),
      messages.hear('permission-guide-reveal', () => bundle && shell.showItemInFolder(bundle)),
      messages.hear('permission-guide-drag', () => {
        const icon = nativeImage.createFromPath(file('assets/icon.png')).resize({ width: 40, height: 40 })
        if (bundle) guide.webContents.startDrag({ file: bundle, icon })
      }),
    )

    try {
      const query = { locale: getLocale(), ...(audio && { audio: '1' }) }
      await guide.loadFile(file('out/renderer/permission-guide.html'), { query })
    } catch (error) {
      if (!isOpen) return
      closeThis()
      throw error
    }
    if (!isOpen) return
    const tracker = helper.start(['permission-window'])
    endings.push(() => tracker.kill(), clock.after(longestStay, closeThis))
    tracker.once('error', closeThis)
    tracker.once('exit', closeThis)
    let wasPresent = false
    if (tracker.stdout)
      readLines(tracker.stdout, (line) => {
        const settings = isOpen && read(line)
        if (!settings) return
        wasPresent ||= settings.settingsWindowPresent === true
        const isDone = !audio && settings.video === true
        if (isDone || (wasPresent && settings.settingsWindowPresent === false)) closeThis()
        else if (!settings.bounds) guide.hide()
        else if (place(guide, settings.bounds, screen)) {
          messages.push('permission-guide-motion', settings.reduceMotion === true)
          // The keyboard stays with the settings.
          guide.showInactive()
        }
      })
  }

  app.on('before-quit', () => close())

  return {
    async openRecordingSettings(kind) {
      close()
      let isNewest = true
      close = () => {
        isNewest = false
      }
      const pane = kind === 'microphone' ? 'Privacy_Microphone' : 'Privacy_ScreenCapture'
      await shell.openExternal(`x-apple.systempreferences:com.apple.preference.security?${pane}`)
      if (isNewest && kind !== 'microphone' && platform === 'darwin') await open(kind === 'systemAudio')
    },
    closePermissionGuide: () => close(),
  }
}

/** Into the lower right corner of the settings, but never off the screen. False when their place makes no sense. */
function place(guide: Window, bounds: NonNullable<SettingsWindow['bounds']>, screen: Electron['screen']) {
  const [left, top, width, height] = [bounds.X, bounds.Y, bounds.Width, bounds.Height].map(Number) as [
    number,
    number,
    number,
    number,
  ]
  if (![left, top, width, height].every(Number.isFinite)) return false
  const settings = { x: left, y: top, width, height }
  const whole = (value: number) => Math.round(value)
  const { workArea } = screen.getDisplayMatching({
    x: whole(left),
    y: whole(top),
    width: whole(width),
    height: whole(height),
  })
  const own = { width: Math.min(size.width, settings.width - 2 * distance), height: size.height }
  const inside = (wanted: number, start: number, length: number, ownLength: number) =>
    Math.max(start, Math.min(wanted, start + length - ownLength))
  const x = inside(left + width - own.width - distance, workArea.x, workArea.width, own.width)
  const y = inside(top + height - own.height - distance, workArea.y, workArea.height, own.height)
  guide.setBounds({ x: whole(x), y: whole(y), width: whole(own.width), height: own.height })
  return true
}

function read(line: string): SettingsWindow | undefined {
  try {
    return Object(JSON.parse(line))
  } catch {
    return undefined
  }
}
