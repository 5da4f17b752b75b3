/** What had the focus before each dialog opened, the nearest first. */
const openersOf = new WeakMap<Element, HTMLElement[]>()

/** Asked before a dialog takes the focus. One that follows another one goes back to what opened the first. */
export function findOpeners(): HTMLElement[] {
  const opener = document.activeElement
  if (!(opener instanceof HTMLElement)) return []
  const dialog = opener.closest('[role="dialog"], [role="alertdialog"]')
  return [opener, ...((dialog && openersOf.get(dialog)) || [])]
}

export function keepOpeners(dialog: Element, openers: HTMLElement[]) {
  openersOf.set(dialog, openers)
}

/** Gives the focus to the first that is still there. */
export function returnFocus(openers: readonly HTMLElement[]) {
  openers.find((opener) => opener.isConnected && opener.checkVisibility())?.focus()
}
