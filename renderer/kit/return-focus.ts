import { tabbable } from './keep-tab-inside.ts'

/** Browsers frame what gets the focus after a text field. To a finger that frame says nothing. */
const unframed: FocusOptions & { focusVisible?: boolean } = matchMedia('(hover: none)').matches
  ? { focusVisible: false }
  : {}

/** The focus goes back to where it came from, or on to what has taken its place. */
export function leadFocus(element: HTMLElement, options?: FocusOptions) {
  element.focus({ ...unframed, ...options })
}

/**
 * As a `ref`: what stands first on a screen gets the focus if the one before took it along. A screen reader tells of it
 * then, and the keyboard goes on from there.
 */
export function takeLostFocus(element: HTMLElement | null) {
  // On a page that has just been loaded nobody has lost it, and browsers would frame what gets it.
  if (!navigator.userActivation.hasBeenActive) return
  const focused = document.activeElement
  // A screen that is only hidden keeps the focus until the next frame.
  const isLost = focused === document.body || !focused?.checkVisibility()
  // On a phone it may still be sliding in: the page would scroll sideways after it.
  if (element && isLost) leadFocus(element, { preventScroll: true })
}

/** Safari doesn't give the focus to a button that is clicked. */
let clicked: HTMLElement | null = null
addEventListener(
  'click',
  ({ target }) => {
    clicked = target instanceof Element ? target.closest<HTMLElement>('button, a[href]') : null
  },
  { capture: true },
)

/** What had the focus before each dialog opened, the nearest first. */
const openersOf = new WeakMap<Element, HTMLElement[]>()

/** Asked before a dialog takes the focus. One that follows another one goes back to what opened the first. */
export function findOpeners(): HTMLElement[] {
  const focused = document.activeElement
  const opener = (focused === document.body && clicked) || focused
  if (!(opener instanceof HTMLElement)) return []
  const dialog = opener.closest('[role="dialog"], [role="alertdialog"]')
  // A menu closes when the dialog takes the focus from it; what opened the menu stays.
  const menuOpeners = document.querySelectorAll<HTMLElement>('[aria-haspopup][aria-expanded="true"]')
  const section = opener.closest<HTMLElement>('section')
  return [
    opener,
    ...neighbours(opener),
    ...menuOpeners,
    ...((dialog && openersOf.get(dialog)) || []),
    ...(section ? [section] : []),
  ]
}

/** What stands in the next rows of a list, in case the dialog takes the opener's own row away. */
function neighbours(opener: HTMLElement) {
  const row = opener.closest('li')
  return [row?.nextElementSibling, row?.previousElementSibling].flatMap(
    (next) => next?.querySelector<HTMLElement>('button') ?? [],
  )
}

export function keepOpeners(dialog: Element, openers: HTMLElement[]) {
  openersOf.set(dialog, openers)
}

/**
 * Gives the focus to the first that is still there, unless what follows the dialog has taken it already. Of the
 * section that the opener stood in, the first control gets it: what took the opener's place.
 */
export function returnFocus(openers: readonly HTMLElement[]) {
  if (document.activeElement !== document.body) return
  const isThere = (opener: HTMLElement) =>
    opener.isConnected && opener.checkVisibility() && !opener.closest('[inert]')
  const place = openers.find(isThere)
  const target = place?.matches('section') ? tabbable(place)[0] : place
  // The opener is where it was. A long text would scroll until its caret stands at the lower edge.
  if (target) leadFocus(target, { preventScroll: target === openers[0] })
}
