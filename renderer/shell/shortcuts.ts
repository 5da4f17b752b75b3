import { app } from '#renderer/app/app.ts'
import { conversations } from '#renderer/conversations/conversations.ts'

/** The app's keyboard shortcuts, the same in every layout. Ends with the returned function. */
export function listenToShortcuts(parts = () => ({ app: app(), conversations: conversations() })) {
  function press(event: KeyboardEvent) {
    const key = event.key.toLowerCase()
    const isCommand = event.metaKey || event.ctrlKey
    const change = isCommand ? shortcutChange(key, event.shiftKey) : undefined
    // Most keys only write text, and looking for a confirmation takes its time on a long page.
    if (!change && (isCommand || key !== 'escape')) return
    // A confirmation, or whoever took the key first, comes before everything here.
    if (event.defaultPrevented || event.isComposing || document.querySelector('[role="alertdialog"]')) return
    if (!change) return leave()
    event.preventDefault()
    parts().app.set({ accountMenu: false, ...change })
  }

  function shortcutChange(key: string, shift: boolean) {
    if (key === 'k') return { search: '', modal: 'search' } as const
    // It takes the window's middle, which nothing may cover.
    if (key === 'n') return { search: '', modal: 'new', referenceGroup: null, searchFile: null } as const
    if (key === 'i' && shift) return { pane: !parts().app.get().pane }
    if (key === ',') return { modal: 'settings' } as const
    return undefined
  }

  /** Escape takes back one thing at a time: first the reply, then the details. */
  function leave() {
    const { app, conversations } = parts()
    const { modal, pane, accountMenu } = app.get()
    if (modal === 'new') return
    if (accountMenu) return app.set({ accountMenu: false })
    if (conversations.get().reply) return conversations.set({ reply: null })
    if (!pane) return
    app.close({ pane: false })
    conversations.focusComposer()
  }

  addEventListener('keydown', press)
  return () => removeEventListener('keydown', press)
}
