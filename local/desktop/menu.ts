import { app } from './app.ts'
import { roleLabel, runRole, standardMenus } from './menu-roles.ts'
import { asElectron, createEvent, type MembersOf } from './stand-in.ts'
import { windows } from './windows.ts'

type Template = Electron.MenuItemConstructorOptions

export class MenuItem implements MembersOf<Electron.MenuItem> {
  label: string
  readonly type: Electron.MenuItem['type']
  readonly accelerator: Electron.MenuItem['accelerator']
  readonly submenu: Electron.Menu | undefined
  enabled: boolean
  visible: boolean
  checked: boolean
  /** The app may replace it later; its arguments are then these, not those of the template's `click`. */
  click: (event: KeyboardEvent, window: Electron.BaseWindow | undefined) => void

  constructor(options: Template) {
    const { role, click } = options
    const submenu = options.submenu ?? (role && standardMenus[role])
    this.label = options.label ?? (role ? roleLabel(role) : '')
    this.type = options.type ?? (submenu ? 'submenu' : 'normal')
    this.accelerator = options.accelerator ?? null
    this.submenu = Array.isArray(submenu) ? Menu.buildFromTemplate(submenu) : submenu
    this.enabled = options.enabled ?? true
    this.visible = options.visible ?? true
    this.checked = options.checked ?? false
    this.click = (event, window) => {
      if (role) runRole(role)
      else click?.(asElectron(this), window, event)
    }
  }
}

export class Menu implements MembersOf<Electron.Menu> {
  readonly items: Electron.MenuItem[] = []

  static #application: Electron.Menu | null | undefined

  static buildFromTemplate(template: (Template | Electron.MenuItem)[]) {
    const menu = new Menu()
    for (const item of template) {
      menu.append(asElectron(item instanceof MenuItem ? item : new MenuItem(item as Template)))
    }
    return asElectron<Electron.Menu>(menu)
  }

  /** Until the app sets its own, the standard menu of its system stands. */
  static getApplicationMenu() {
    if (Menu.#application === undefined) {
      const appMenu = app.dock ? [{ role: 'appMenu' as const }] : []
      const rest = (['fileMenu', 'editMenu', 'viewMenu', 'windowMenu', 'help'] as const).map((role) => ({
        role,
      }))
      Menu.#application = Menu.buildFromTemplate([...appMenu, ...rest])
    }
    return Menu.#application
  }

  static setApplicationMenu(menu: Electron.Menu | null) {
    Menu.#application = menu
  }

  append(item: Electron.MenuItem) {
    this.items.push(item)
  }

  insert(position: number, item: Electron.MenuItem) {
    this.items.splice(position, 0, item)
  }
}

/** What a person sees of a menu. */
type MenuView = {
  label: string
  type: string
  enabled: boolean
  checked: boolean
  accelerator?: string
  submenu?: MenuView[]
}

export function readMenu(menu: Electron.Menu | null | undefined): MenuView[] {
  return (menu?.items ?? [])
    .filter((item) => item.visible)
    .map(({ label, type, enabled, checked, accelerator, submenu }) => ({
      label,
      type,
      enabled,
      checked,
      ...(accelerator && { accelerator: String(accelerator) }),
      ...(submenu && { submenu: readMenu(submenu) }),
    }))
}

/** Chooses an entry as a person would, by the labels on the way to it. */
export function clickMenuItem(menu: Electron.Menu | null | undefined, path: string[]) {
  const [label, ...rest] = path
  const item = menu?.items.find((item) => item.visible && item.label === label)
  if (!item)
    throw new Error(`The menu has no entry “${label}”: ${readMenu(menu).map((entry) => entry.label)}`)
  if (!item.enabled) throw new Error(`The menu entry “${label}” is disabled`)
  if (rest.length > 0) return clickMenuItem(item.submenu, rest)
  if (item.type === 'checkbox') item.checked = !item.checked
  if (item.type === 'radio') for (const other of menu?.items ?? []) other.checked = other === item
  item.click(createEvent({ triggeredByAccelerator: false }), windows.focused)
}
