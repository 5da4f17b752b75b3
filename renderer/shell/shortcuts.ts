import type { AppContext } from '#renderer/app/context.ts'

/** The shell's keyboard shortcuts, the same in every layout. */
export function createShortcuts({ services, get, set }: AppContext) {
  function press(event: KeyboardEvent) {
    const key = event.key.toLowerCase()
    const isCommand = event.metaKey || event.ctrlKey
    // Most keys only write text, and looking for a confirmation takes its time on a long page.
    if (!isCommand && key !== 'escape') return
    // A confirmation, or whoever took the key first, comes before everything here.
    if (event.defaultPrevented || event.isComposing || document.querySelector('[role="alertdialog"]')) return
    if (!isCommand) return leave()
    const change = shortcutChange(key, event.shiftKey)
    if (!change) return
    event.preventDefault()
    set(change)
  }

  function shortcutChange(key: string, shift: boolean) {
    if (key === 'k') return { search: '', modal: 'search' } as const
    if (key === 'n') return { search: '', modal: 'new' } as const
    if (key === 'i' && shift) return { pane: !get().pane }
    if (key === ',') return { modal: 'settings' } as const
    return undefined
  }

  /** Escape takes back one thing at a time: first the reply, then the details. */
  function leave() {
    const { modal, reply, pane } = get()
    if (modal === 'new') return
    set({ accountMenu: false })
    if (reply) return set({ reply: null })
    if (!pane) return
    services.screenTransition('pop', () => set({ pane: false }))
    services.focusComposer()
  }

  function listen() {
    addEventListener('keydown', press)
    return () => removeEventListener('keydown', press)
  }

  return { listen }
}
