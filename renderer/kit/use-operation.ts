import { useRef, useState } from 'react'

export type Operation = ReturnType<typeof useOperation>

/** A form's one operation at a time: what is started meanwhile is ignored. Its failure stays to be shown. */
export function useOperation(wordingWithoutMessage = '') {
  const isRunning = useRef(false)
  const [busy, setBusy] = useState(false)
  const [error, setError] = useState('')

  async function run(operation: () => Promise<unknown>) {
    if (isRunning.current) return
    isRunning.current = true
    setBusy(true)
    setError('')
    try {
      await operation()
    } catch (failure) {
      setError((failure instanceof Error && failure.message) || wordingWithoutMessage)
    } finally {
      isRunning.current = false
      setBusy(false)
    }
  }

  return { busy, error, run, clearError: () => setError('') }
}
