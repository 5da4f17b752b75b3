import { useRef, useState } from 'react'
import { toast } from 'sonner'
import { account } from '#renderer/data/account.ts'
import { t } from '#renderer/data/texts.ts'
import { useIsShown } from './use-is-shown.ts'

export type Operation = ReturnType<typeof useOperation>

/**
 * A form's one operation at a time: what is started meanwhile is ignored. Its failure stays to be shown; a toast tells of
 * it once the form has gone.
 */
export function useOperation(wordingWithoutMessage = t('Something went wrong. Please try again.')) {
  const isRunning = useRef(false)
  const [busy, setBusy] = useState(false)
  const [error, setError] = useState('')
  const isShown = useIsShown()

  async function run(operation: () => Promise<unknown>) {
    if (isRunning.current) return
    isRunning.current = true
    setBusy(true)
    setError('')
    const { signal } = account()
    try {
      await operation()
    } catch (failure) {
      const message = (failure instanceof Error && failure.message) || wordingWithoutMessage
      setError(message)
      if (!isShown.current && !signal.aborted) toast.error(message, { id: message })
    } finally {
      isRunning.current = false
      setBusy(false)
    }
  }

  return { busy, error, run, clearError: () => setError('') }
}
