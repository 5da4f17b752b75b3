/** Some can be ticked, and have a longer role. */
const enabledItem = '[role^="menuitem"]:enabled'

export function focusFirstItem(menu: Element | null, selector = enabledItem) {
  menu?.querySelector<HTMLElement>(selector)?.focus({ preventScroll: true })
}

/** Moves the focus between a menu's entries, round and round; tells whether the key asked for that. */
export function moveByKey(menu: Element, key: string, selector = enabledItem) {
  const items = [...menu.querySelectorAll<HTMLElement>(selector)]
  const at = items.findIndex((item) => item.matches(':focus'))
  const targets: Record<string, number> = {
    ArrowDown: (at + 1) % items.length,
    ArrowUp: (Math.max(at, 0) - 1 + items.length) % items.length,
    Home: 0,
    End: items.length - 1,
  }
  const target = targets[key]
  if (target === undefined) return false
  items[target]?.focus()
  return true
}
