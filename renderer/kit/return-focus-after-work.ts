import { isReachable } from './keep-tab-inside.ts'
import { leadFocus } from './return-focus.ts'

/**
 * Controls are disabled while they work, and many are gone afterwards; the page then has no focus. This gives it back
 * to them, or to what stands next to where they were, unless the user has gone on to something else. Ends with the
 * returned function.
 */
export function returnFocusAfterWork() {
  let last: HTMLElement | undefined
  let places: HTMLElement[] = []
  const watcher = new MutationObserver(giveBack)

  function forget() {
    last = undefined
    watcher.disconnect()
  }

  function remember(control: HTMLElement) {
    last = control
    places = placesAround(control)
    if (control.matches(':disabled'))
      watcher.observe(document, { subtree: true, childList: true, attributeFilter: ['disabled'] })
  }

  function follow({ target }: Event) {
    if (!(target instanceof HTMLElement)) return
    remember(target)
    if (target.matches(':disabled')) return
    // It may be on its way out of the page. One that stays was left by its user, or with the whole window.
    requestAnimationFrame(() => {
      // Whatever had the focus since has a frame of its own.
      if (last !== target) return
      if (isGone(target)) giveBack()
      else forget()
    })
  }

  function giveBack() {
    if (!last || document.activeElement !== document.body) return
    if (isGone(last)) {
      // Of a text something would still be typed, on whatever came next.
      const next = last.matches('button, [type="date"], [type="search"]') && findNext(places)
      forget()
      if (!next) return
      remember(next)
    }
    if (!last.matches(':disabled')) leadFocus(last, { preventScroll: true })
  }

  const listening = new AbortController()
  const options = { capture: true, signal: listening.signal }
  addEventListener('focusout', follow, options)
  for (const type of ['focusin', 'pointerdown']) addEventListener(type, forget, options)
  return () => {
    listening.abort()
    forget()
  }
}

/** Lists keep an item on the page while it fades out. */
const isGone = (control: HTMLElement) => !control.isConnected || control.closest('[inert]') !== null

/**
 * What a control stands in, the nearest first: as far as its dialog, or its row or section of the page. Then the rows
 * beside its own, which may go too.
 */
function placesAround(control: HTMLElement) {
  const dialog = control.closest('[role="dialog"], [role="alertdialog"]')
  const edge = dialog ?? control.closest('li, section')
  const places: HTMLElement[] = []
  for (let place = control.parentElement; edge?.contains(place); place = place?.parentElement ?? null)
    if (place) places.push(place)
  const opener =
    dialog && document.querySelector<HTMLElement>('[aria-haspopup="dialog"][aria-expanded="true"]')
  // A choice may take away the very row that it was opened from.
  const rows = [control, opener].flatMap((from) => rowsBeside(from?.closest('li')))
  return [...places, ...(opener ? [opener] : []), ...rows]
}

/** The next one may stand in another list, as under another day. */
function rowsBeside(row?: HTMLLIElement | null) {
  const page = row?.closest('[role="dialog"], main, aside')
  if (!row || !page) return []
  const rows = [...page.querySelectorAll('li')].filter((other) => other === row || !row.contains(other))
  const at = rows.indexOf(row)
  return [rows[at + 1], rows[at - 1]].filter((other) => other !== undefined)
}

/** Where another press of the same key changes nothing, and no phone's keyboard comes up. */
function findNext(places: HTMLElement[]) {
  return places
    .filter((place) => !isGone(place))
    .flatMap((place) => [place, ...place.querySelectorAll<HTMLElement>('button, a[href]')])
    .find(
      (control) =>
        control.matches('button, a[href]') &&
        isReachable(control) &&
        !control.matches('.destructive, .danger, [role="switch"]'),
    )
}
