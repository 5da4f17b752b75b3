/**
 * Controls are disabled while they work, and a disabled control loses the focus. This gives it back afterwards, unless
 * the user has gone on to something else. Ends with the returned function.
 */
export function returnFocusAfterWork() {
  let last: HTMLElement | null = null
  function follow({ type, target }: Event) {
    if (!(target instanceof HTMLElement)) return
    if (type === 'focusin') last = target
    else if (type === 'pointerdown' || !target.matches(':disabled')) last = null
  }
  const listening = new AbortController()
  for (const type of ['focusin', 'focusout', 'pointerdown']) {
    addEventListener(type, follow, { capture: true, signal: listening.signal })
  }

  const watcher = new MutationObserver(() => {
    if (document.activeElement !== document.body || !last?.isConnected || last.matches(':disabled')) return
    last.focus({ preventScroll: true })
  })
  watcher.observe(document, { subtree: true, attributeFilter: ['disabled'] })
  return () => {
    listening.abort()
    watcher.disconnect()
  }
}
