/** Whether the user looks at the page's main view: nothing else has the focus, and nothing but a menu lies over it. */
export function isMainViewWatched() {
  return isPageInFront() && !document.querySelector('[role="dialog"]:not([data-dialog-popover]), .overlay')
}

export function isPageInFront() {
  return document.visibilityState === 'visible' && document.hasFocus()
}
