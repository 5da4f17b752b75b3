import type { Rectangle, WebContents } from 'electron'
import type { ViewerPage } from './viewer-page.ts'

/** A pointer that moves further was dragging. */
const slip = 4

type Click = {
  x: number
  y: number
  bounds: Rectangle
  image: Promise<string | null>
  isRequested: boolean
}

/**
 * While the user only watches, no click reaches the remote screen: the first one asks for control instead, and is made
 * up for once that is granted, if the same thing is still under the pointer.
 */
export function catchFirstClick(
  contents: Pick<WebContents, 'on' | 'sendInputEvent'>,
  {
    page,
    isWatching,
    bounds,
    requestControl,
  }: {
    page: Pick<ViewerPage, 'fingerprint'>
    isWatching: () => boolean
    bounds: () => Rectangle
    requestControl: () => void
  },
) {
  let click: Click | undefined

  contents.on('before-mouse-event', (event, { type, button = 'left', x, y }) => {
    if (!isWatching()) return
    event.preventDefault()
    if (button !== 'left') return
    if (type === 'mouseDown') {
      click ??= { x, y, bounds: bounds(), image: page.fingerprint(), isRequested: false }
    } else if (type === 'mouseUp' && click && !click.isRequested) {
      if (Math.abs(x - click.x) > slip || Math.abs(y - click.y) > slip) {
        click = undefined
        return
      }
      click.isRequested = true
      requestControl()
    }
  })

  return {
    forget() {
      click = undefined
    },
    /** Makes the click that asked for control, unless something has changed since. */
    async replay(isStillInControl: () => boolean) {
      const made = click
      click = undefined
      if (!made) return
      const [before, now] = await Promise.all([made.image, page.fingerprint()])
      const isSame = before !== null && before === now && hasSameBounds(made.bounds, bounds())
      if (!isSame || !isStillInControl()) return
      const { x, y } = made
      contents.sendInputEvent({ type: 'mouseDown', button: 'left', clickCount: 1, x, y })
      contents.sendInputEvent({ type: 'mouseUp', button: 'left', clickCount: 1, x, y })
    },
  }
}

const hasSameBounds = (one: Rectangle, other: Rectangle) =>
  one.x === other.x && one.y === other.y && one.width === other.width && one.height === other.height
