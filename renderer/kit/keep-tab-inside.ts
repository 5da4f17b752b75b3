const controls = 'button:enabled, input:enabled, textarea:enabled, select:enabled, a[href], [tabindex="0"]'

/** Whether Tab reaches a control as it is on the page now. */
export const isReachable = (control: HTMLElement) =>
  control.tabIndex >= 0 && control.checkVisibility() && !control.closest('[inert]')

/** Controls that Tab reaches, in their order. */
export function tabbable(panel: HTMLElement) {
  return [...panel.querySelectorAll<HTMLElement>(controls)].filter(isReachable)
}

type Key = Pick<KeyboardEvent, 'key' | 'shiftKey' | 'preventDefault'>

/** In a panel over the page, Tab goes round: the page's next control has nothing to do with it. */
export function keepTabInside(event: Key, panel: HTMLElement) {
  if (event.key !== 'Tab') return
  const reachable = tabbable(panel)
  const focused = document.activeElement
  const isOutside = focused === panel || !panel.contains(focused)
  const [edge, target] = event.shiftKey ? [reachable[0], reachable.at(-1)] : [reachable.at(-1), reachable[0]]
  if (target && !isOutside && focused !== edge) return
  event.preventDefault()
  target?.focus()
}
