import { useStore } from 'zustand'
import { createStore } from 'zustand/vanilla'
import type { DesktopBridge, RecordingStateSnapshot } from '#bridge/contract.ts'
import { type Account, perAccount } from './account.ts'
import { desktop } from './desktop.ts'

/** What this computer records for the account, as the desktop app tells it. */
export function createLiveRecording({ id, signal }: Account, desktop: Partial<DesktopBridge> | undefined) {
  const store = createStore<{ recording: RecordingStateSnapshot | null }>(() => ({ recording: null }))
  if (!id) return store
  let isKnown = false
  const take = (recording: RecordingStateSnapshot) => {
    isKnown = true
    if (!signal.aborted) store.setState({ recording })
  }
  const end = desktop?.onRecordingState?.(take)
  // An event can't be handed over the bridge.
  if (end) signal.addEventListener('abort', () => end())
  desktop
    ?.recordingState?.()
    // What has been told meanwhile is newer.
    .then((recording) => isKnown || take(recording))
    // Without an answer the next change tells.
    .catch(() => {})
  return store
}

const liveRecording = perAccount((account) => createLiveRecording(account, desktop))

export function useLiveRecording() {
  return useStore(liveRecording(), ({ recording }) => recording)
}
