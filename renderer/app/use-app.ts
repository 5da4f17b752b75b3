import { useStore } from 'zustand'
import { app } from '#renderer/shell/app.ts'
import type { AppState } from './state.ts'

/** Renders again when the selected part of the state changes. */
export function useApp<Part>(select: (state: AppState) => Part): Part {
  return useStore(app.store, select)
}
