import type { MenuItemConstructorOptions, Tray } from 'electron'
import type { RecordingPhase } from '#bridge/contract.ts'
import type { Clock } from '../../clock.ts'
import type { Program } from '../../program.ts'
import { t } from '../../texts.ts'

type Shown = {
  phase: RecordingPhase
  /** Beside the icon, on a Mac. */
  title: string
  tooltip: string
  menu: MenuItemConstructorOptions[]
}

/** The app's icon in the system's tray. While something is being recorded its red dot blinks. */
export function createTrayIcon({ electron, platform, file }: Program, clock: Clock) {
  const { Menu, nativeImage, systemPreferences } = electron
  const isMac = platform === 'darwin'
  const picture = (name: string) => nativeImage.createFromPath(file(`assets/${name}.png`))
  const recordingIcon = picture(isMac ? 'trayRecording' : 'trayWindowsRecording')
  const recordingIconWithoutDot = picture(isMac ? 'trayRecordingWithoutDot' : 'trayWindows')
  const idleIcon = picture(isMac ? 'trayTemplate' : 'trayWindows')
  idleIcon.setTemplateImage(isMac)

  const tray: Tray = new electron.Tray(idleIcon)
  // Windows opens it for the right button alone, and the left one would seem to do nothing.
  if (platform === 'win32') tray.on('click', () => tray.popUpContextMenu())
  let stopBlinking: (() => void) | undefined
  let hasDot = true
  let shownMenu = ''

  const isStill = () => systemPreferences.getAnimationSettings().prefersReducedMotion

  function endBlinking() {
    stopBlinking?.()
    stopBlinking = undefined
    hasDot = true
  }

  function blink() {
    if (tray.isDestroyed()) return endBlinking()
    if (isStill()) endBlinking()
    else hasDot = !hasDot
    tray.setImage(hasDot ? recordingIcon : recordingIconWithoutDot)
  }

  return {
    /** The user pressed the icon. */
    onPress: (act: () => void) => void tray.on('click', act),
    show({ phase, title, tooltip, menu }: Shown) {
      if (tray.isDestroyed()) return
      const isRecording = ['starting', 'recording', 'paused', 'stopping'].includes(phase)
      if (phase !== 'recording' || isStill()) endBlinking()
      else stopBlinking ??= clock.every(1_000, blink)
      tray.setImage(!isRecording ? idleIcon : hasDot ? recordingIcon : recordingIconWithoutDot)
      if (isMac) tray.setTitle(title)
      const name = isRecording ? t('Tandelo — Recording') : 'Tandelo'
      tray.setToolTip([name, tooltip].filter(Boolean).join(' — '))

      // A new menu closes the one that the user has open.
      const description = JSON.stringify(menu, (key, value) => (key === 'icon' ? undefined : value))
      if (description === shownMenu) return
      shownMenu = description
      tray.setContextMenu(Menu.buildFromTemplate(menu.map(withPlainLabel)))
    },
    destroy() {
      endBlinking()
      tray.destroy()
    },
  }
}

export type TrayIcon = ReturnType<typeof createTrayIcon>

/** Native menus take a single "&" as the mark of a shortcut key. */
function withPlainLabel({ label, submenu, ...item }: MenuItemConstructorOptions): MenuItemConstructorOptions {
  return {
    ...item,
    ...(label !== undefined && { label: label.replaceAll('&', '&&') }),
    ...(Array.isArray(submenu) && { submenu: submenu.map(withPlainLabel) }),
  }
}
