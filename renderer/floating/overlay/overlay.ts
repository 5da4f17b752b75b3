import { createStore } from 'zustand/vanilla'
import type { OverlayState, RecorderBridge, WidgetCommand } from '#bridge/contract.ts'
import { messageOf } from '#common/message-of.ts'

/** What the window shows: a bar while recording, else a card that asks or tells something. */
export type Face = 'bar' | 'countdown' | 'end-prompt' | 'notes'

type OverlayView = {
  /** Undefined until the main process has told it. */
  recording: OverlayState | undefined
  /** Why the last command failed; the next state replaces it. */
  failure: string
  /** Commands that aren't done yet. */
  running: readonly WidgetCommand[]
  menu: 'screen' | 'audio' | undefined
  isConfirmingDiscard: boolean
}

export function faceOf({ notesGenerating, endPrompt, deadline }: OverlayState): Face {
  if (notesGenerating) return 'notes'
  if (endPrompt) return 'end-prompt'
  return deadline === null ? 'bar' : 'countdown'
}

/**
 * Commands that contradict each other: one waits for the other. Nothing else does, because whoever is in a call must
 * always be able to mute, to pause and to stop.
 */
const rivals: readonly (readonly WidgetCommand[])[] = [
  ['video-on', 'video-off', 'video-detected'],
  ['pause', 'resume'],
  ['record-now', 'dismiss', 'continue-recording', 'stop', 'cancel'],
]
const contradicts = (one: WidgetCommand, other: WidgetCommand) =>
  one === other || rivals.some((group) => group.includes(one) && group.includes(other))

/** A level that none follows for so long is old. */
const levelLifetime = 250

const isCapturing = ({ phase }: OverlayState) => phase === 'recording' || phase === 'paused'
/** There is something to change, to keep or to stop. */
export const isChangeable = (state: OverlayState) =>
  !state.notesGenerating && (state.deadline !== null || isCapturing(state))

/** What the overlay's page knows and does. Everything about the recording itself is the main process's. */
export function createOverlay(bridge: Pick<RecorderBridge, 'command' | 'expand'>) {
  const store = createStore<OverlayView>(() => ({
    recording: undefined,
    failure: '',
    running: [],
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
      ...(!next.isShown && { menu: undefined }),
    })
  }

  function canRun(command: WidgetCommand) {
    const { recording, running } = view()
    return (
      recording !== undefined &&
      isChangeable(recording) &&
      !running.some((other) => contradicts(command, other))
    )
  }

  async function run(command: WidgetCommand) {
    if (!canRun(command)) return
    set(({ running }) => ({ running: [...running, command] }))
    openMenu(undefined)
    try {
      show(await bridge.command(command))
    } catch (error) {
      set({ failure: messageOf(error) })
    }
    set(({ running }) => ({ running: running.filter((other) => other !== command) }))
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
    canRun,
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
      const { recording, isConfirmingDiscard } = view()
      if (recording?.endPrompt) void run('continue-recording')
      else if (isConfirmingDiscard) set({ isConfirmingDiscard: false })
      else openMenu(undefined)
    },
  }
}

export type Overlay = ReturnType<typeof createOverlay>
