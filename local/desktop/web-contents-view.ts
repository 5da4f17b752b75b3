import { app } from './app.ts'
import { openPage } from './browser.ts'
import { asElectron, type MembersOf } from './stand-in.ts'
import { WebContents } from './web-contents.ts'

/** A page laid over a window's own: here a page beside it, of the size that the view has. */
export class WebContentsView implements MembersOf<Electron.WebContentsView> {
  readonly contents: WebContents
  #bounds: Electron.Rectangle = { x: 0, y: 0, width: 0, height: 0 }
  #isVisible = true

  constructor({ webPreferences }: Electron.WebContentsViewConstructorOptions = {}) {
    this.contents = new WebContents(() => openPage(app.getPath('userData')), webPreferences)
    this.contents.tellTitles()
  }

  get webContents() {
    return asElectron<Electron.WebContents>(this.contents)
  }

  setBounds(bounds: Electron.Rectangle) {
    this.#bounds = { ...bounds }
    const { width, height } = bounds
    // A page that has closed in the meantime needs no new size.
    void this.contents.page.then((page) => page.setViewportSize({ width, height })).catch(() => {})
  }

  getBounds() {
    return { ...this.#bounds }
  }

  setVisible(isVisible: boolean) {
    this.#isVisible = isVisible
  }

  getVisible() {
    return this.#isVisible
  }

  setBackgroundColor() {}
  setBorderRadius() {}
}

/** What lies over a window's page, the uppermost last. */
export class ContentView implements MembersOf<Electron.View> {
  readonly views: WebContentsView[] = []

  get children() {
    return this.views.map((view) => asElectron<Electron.View>(view))
  }

  addChildView(view: Electron.View) {
    this.views.push(view as unknown as WebContentsView)
  }

  removeChildView(view: Electron.View) {
    const place = this.views.indexOf(view as unknown as WebContentsView)
    if (place >= 0) this.views.splice(place, 1)
  }
}
