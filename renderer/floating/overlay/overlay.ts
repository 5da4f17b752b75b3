import { createStore } from 'zustand/vanilla'
import type { OverlayState, RecorderBridge, WidgetCommand } from '#bridge/contract.ts'

/** What the window shows: a bar while recording, else a card that asks or tells something. */
export type Face = 'bar' | 'countdown' | 'end-prompt' | 'notes'

export type OverlayView = {
  /** Undefined until the main process has told it. */
  recording: OverlayState | undefined
  /** Why the last command failed; the next state replaces it. */
  failure: string
  /** A command runs: nothing else can be pressed. */
  isBusy: boolean
  menu: 'screen' | 'audio' | undefined
  isConfirmingDiscard: boolean
}

export function faceOf({ notesGenerating, endPrompt, deadline }: OverlayState): Face {
  if (notesGenerating) return 'notes'
  if (endPrompt) return 'end-prompt'
  return deadline === null ? 'bar' : 'countdown'
}

/** A level that none follows for so long is old. */
const levelLifetime = 250

export const isCapturing = ({ phase }: OverlayState) => phase === 'recording' || phase === 'paused'
const isShown = (state: OverlayState) =>
  faceOf(state) !== 'bar' || state.phase === 'starting' || isCapturing(state)

/** What the overlay's page knows and does. Everything about the recording itself is the main process's. */
export function createOverlay(bridge: Pick<RecorderBridge, 'command' | 'expand'>) {
  const store = createStore<OverlayView>(() => ({
    recording: undefined,
    failure: '',
    isBusy: false,
    menu: undefined,
    isConfirmingDiscard: false,
  }))
  const { getState: view, setState: set } = store
  /** What the microphone hears, from 0 to 1. It changes too often to stand with the rest. */
  const level = createStore(() => 0)
  let silence: ReturnType<typeof setTimeout> | undefined

  function openMenu(menu: OverlayView['menu']) {
    if (view().menu === menu) return
    set({ menu })
    // Tells only how the window must be; that it can't be told changes nothing here.
    bridge.expand(menu !== undefined).catch(() => {})
  }

  function show(next: OverlayState) {
    const { recording: last, isConfirmingDiscard } = view()
    if (next.endPrompt && !last?.endPrompt) openMenu(undefined)
    set({
      recording: { ...next, video: next.video && next.screenCaptureAllowed },
      failure: '',
      isConfirmingDiscard: isConfirmingDiscard && next.phase === 'paused' && !next.endPrompt,
      // The window is gone, and a menu in it with it.
      ...(!isShown(next) && { menu: undefined }),
    })
  }

  async function run(command: WidgetCommand) {
    if (view().isBusy) return
    set({ isBusy: true })
    openMenu(undefined)
    try {
      show(await bridge.command(command))
    } catch (error) {
      set({ failure: error instanceof Error ? error.message : String(error) })
    }
    set({ isBusy: false })
  }

  return {
    store,
    level,
    hear(next: number) {
      clearTimeout(silence)
      const isListening = view().recording?.phase === 'recording' || view().recording?.deadline
      level.setState(isListening && Number.isFinite(next) ? Math.min(1, Math.max(0, next)) : 0, true)
      silence = setTimeout(() => level.setState(0, true), levelLifetime)
    },
    show,
    run,
    closeMenu: () => openMenu(undefined),
    /** Opens the menu, or closes it when it is open. */
    toggleMenu: (menu: 'screen' | 'audio') => openMenu(view().menu === menu ? undefined : menu),
    confirmDiscard: (isConfirmingDiscard: boolean) => {
      if (isConfirmingDiscard && view().recording?.phase !== 'paused') return
      openMenu(undefined)
      set({ isConfirmingDiscard })
    },
    /** Escape takes back one thing at a time. */
    goBack() {
      const { isBusy, recording, isConfirmingDiscard } = view()
      if (isBusy) return
      if (recording?.endPrompt) void run('continue-recording')
      else if (isConfirmingDiscard) set({ isConfirmingDiscard: false })
      else openMenu(undefined)
    },
  }
}

export type Overlay = ReturnType<typeof createOverlay>
