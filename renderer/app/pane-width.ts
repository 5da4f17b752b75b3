import { useStore } from 'zustand'
import { createStore } from 'zustand/vanilla'

/** How wide the user has drawn the panes beside the conversation. Belongs to the window, whoever is signed in. */
const store = createStore(() => ({ sidebar: 280, details: 320 }))

export function usePaneWidth(pane: 'sidebar' | 'details') {
  const width = useStore(store, (widths) => widths[pane])
  return [width, (chosen: number) => store.setState({ [pane]: chosen })] as const
}
