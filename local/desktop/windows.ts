import type { BrowserWindow } from './browser-window.ts'

const open = new Set<BrowserWindow>()

/** The app's windows, in the order in which they were made. */
export const windows = {
  focused: undefined as BrowserWindow | undefined,
  all: () => [...open],
  add(window: BrowserWindow) {
    open.add(window)
  },
  remove(window: BrowserWindow) {
    open.delete(window)
    if (windows.focused === window) windows.focused = undefined
  },
}
