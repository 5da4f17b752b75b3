import { EventEmitter } from 'node:events'
import type { MembersOf } from './stand-in.ts'

/** The app's icons in the system's tray. */
export const trays = new Set<Tray>()

export class Tray extends EventEmitter implements MembersOf<Electron.Tray> {
  image: Electron.NativeImage | string
  toolTip = ''
  title = ''
  menu: Electron.Menu | null = null
  /** The menu that the user has before them. */
  openMenu: Electron.Menu | null = null

  constructor(image: Electron.NativeImage | string) {
    super()
    this.image = image
    trays.add(this)
  }

  setImage(image: Electron.NativeImage | string) {
    this.image = image
  }

  setToolTip(toolTip: string) {
    this.toolTip = toolTip
  }

  setTitle(title: string) {
    this.title = title
  }

  setContextMenu(menu: Electron.Menu | null) {
    this.menu = menu
  }

  popUpContextMenu(menu = this.menu) {
    this.openMenu = menu
  }

  destroy() {
    trays.delete(this)
  }

  isDestroyed() {
    return !trays.has(this)
  }
}
