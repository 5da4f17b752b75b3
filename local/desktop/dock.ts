import { asElectron } from './stand-in.ts'

/** The app's place in the Dock of a Mac. */
export const dockState = { isVisible: true, hasOwnIcon: false }

export const dock = asElectron<Electron.Dock>({
  async show() {
    dockState.isVisible = true
  },
  hide() {
    dockState.isVisible = false
  },
  isVisible: () => dockState.isVisible,
  setIcon() {
    dockState.hasOwnIcon = true
  },
})
