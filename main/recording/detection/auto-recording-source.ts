import type { AutoRecordingSource, DetectedCall } from '../equipment/meeting-detection.ts'
import { detectedWindow } from './meeting-windows.ts'

export function createAutoRecordingSource(): AutoRecordingSource {
  let current: DetectedCall | undefined
  let hasUserChosen = false
  const offered = new Set<number>()

  function reset(call?: DetectedCall) {
    current = call
    hasUserChosen = false
    offered.clear()
  }

  return {
    reset,
    override() {
      hasUserChosen = true
    },
    next(call, windows, videoEnabled) {
      // By identity: a later call may have the same key.
      if (call !== current) reset(call)
      if (hasUserChosen || videoEnabled) return undefined
      const window = detectedWindow(call, windows)
      // Also when it could not be filmed: once is enough.
      if (!window || offered.has(window.windowId)) return undefined
      offered.add(window.windowId)
      return window
    },
  }
}
