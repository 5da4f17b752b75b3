import { createStore } from 'zustand/vanilla'
import type {
  CaptureDefaults,
  DesktopBridge,
  RecordingAccess,
  RecordingPermission,
} from '#bridge/contract.ts'

type CaptureBridge = Partial<
  Pick<DesktopBridge, 'captureDefaults' | 'recordingAccess' | 'requestRecordingPermission'>
>

type Capture = {
  /** Null until it has been read, and when it can't be. */
  access: RecordingAccess | null
  defaults: CaptureDefaults | null
}

/** What the desktop app may hear and see, and through which microphone. */
export function createCapture(bridge: CaptureBridge | undefined) {
  const store = createStore<Capture>(() => ({ access: null, defaults: null }))
  let changes = 0

  function take(change: Partial<Capture>) {
    changes += 1
    store.setState(change)
  }

  async function read() {
    const before = changes
    // What a choice has answered meanwhile is newer.
    const show = (change: Partial<Capture>) => changes === before && store.setState(change)
    try {
      const defaults = await bridge?.captureDefaults?.()
      if (defaults) show({ defaults })
      const access = await bridge?.recordingAccess?.()
      if (access) show({ access })
    } catch (error) {
      show({ access: null })
      throw error
    }
  }

  async function chooseMicrophone(microphone: string) {
    const defaults = await bridge?.captureDefaults?.({ microphone })
    if (defaults) take({ defaults })
  }

  /** Opens the system's settings, the only place where it can be changed. */
  async function manage(kind: RecordingPermission) {
    const access = await bridge?.requestRecordingPermission?.(kind, 'manage')
    if (access) take({ access })
  }

  /** Reads when somebody comes back from the system's settings, and when a device is plugged in or out. */
  function follow(onError: (error: unknown) => void) {
    if (!bridge) return () => {}
    const listening = new AbortController()
    const { signal } = listening
    const look = () => void read().catch((error: unknown) => signal.aborted || onError(error))
    addEventListener('focus', look, { signal })
    navigator.mediaDevices?.addEventListener('devicechange', look, { signal })
    look()
    return () => listening.abort()
  }

  return { store, chooseMicrophone, manage, follow }
}
