/** Whether the user looks at the page's main view: nothing else has the focus, and nothing lies over it. */
export function isMainViewWatched() {
  return isPageInFront() && !document.querySelector('[role="dialog"], .overlay')
}

export function isPageInFront() {
  return document.visibilityState === 'visible' && document.hasFocus()
}
