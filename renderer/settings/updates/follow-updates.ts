import type { DesktopBridge, UpdateSnapshot } from '#bridge/contract.ts'

export type UpdateBridge = Partial<
  Pick<DesktopBridge, 'updateState' | 'onUpdateState' | 'setAutomaticUpdates' | 'checkUpdate'>
>

/**
 * Shows what the main process knows about the app's next version: what it tells by itself, and what it answers now and
 * whenever the window gets the focus. Ends with the returned function.
 */
export function followUpdates(
  bridge: UpdateBridge | undefined,
  show: (snapshot: UpdateSnapshot) => void,
  onError: (error: unknown) => void,
) {
  if (!bridge?.updateState) return () => {}
  const listening = new AbortController()
  const { signal } = listening
  let told = 0

  async function read() {
    const before = told
    try {
      const snapshot = await bridge?.updateState?.()
      // What was told meanwhile is newer.
      if (snapshot && told === before && !signal.aborted) show(snapshot)
    } catch (error) {
      if (!signal.aborted) onError(error)
    }
  }

  const unsubscribe = bridge.onUpdateState?.((snapshot) => {
    told += 1
    show(snapshot)
  })
  addEventListener('focus', () => void read(), { signal })
  void read()
  return () => {
    listening.abort()
    unsubscribe?.()
  }
}
