import { createStore } from 'zustand/vanilla'
import type { DesktopBridge, RecordingAccess, RecordingPermission } from '#bridge/contract.ts'
import type { OneAtATime } from '../one-at-a-time.ts'

export type AccessBridge = Partial<
  Pick<DesktopBridge, 'recordingAccess' | 'requestRecordingPermission' | 'closePermissionGuide'>
>

const second = 1_000

/** What the computer lets the app record, as a screen that asks for the rest shows it. */
export function createRecordingAccess(bridge: AccessBridge | undefined, { run, tell }: OneAtATime) {
  /** Null until it has been read, and when it can't be. */
  const store = createStore<{ access: RecordingAccess | null }>(() => ({ access: null }))
  let isReading = false
  let changes = 0

  function take(access: RecordingAccess | null) {
    changes += 1
    store.setState({ access })
  }

  async function read() {
    if (isReading || !bridge?.recordingAccess) return
    isReading = true
    const before = changes
    // What a request has answered meanwhile is newer.
    const isNewest = () => changes === before
    try {
      const access = await bridge.recordingAccess()
      if (isNewest()) take(access)
    } catch (failure) {
      if (isNewest()) {
        take(null)
        tell(failure)
      }
    }
    isReading = false
  }

  /** The system tells nobody of a change in its settings, so it is asked until the returned function is called. */
  function watch() {
    void read()
    const timer = setInterval(read, second)
    addEventListener('focus', read)
    return () => {
      clearInterval(timer)
      removeEventListener('focus', read)
      // Nothing is left that it could guide to.
      bridge?.closePermissionGuide?.().catch(() => {})
    }
  }

  function request(kind: RecordingPermission) {
    return run(kind, async () => {
      const access = await bridge?.requestRecordingPermission?.(kind)
      if (access) take(access)
    })
  }

  return { store, read, watch, request }
}
