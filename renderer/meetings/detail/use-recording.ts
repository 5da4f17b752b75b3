import { useEffect, useEffectEvent, useRef, useState } from 'react'
import { statusOf } from '#common/answer-error.ts'
import type { Meeting } from '#common/records/meeting.ts'
import { requestPath } from '#common/request-path.ts'
import { useApi } from '#renderer/data/account.ts'
import { chatErrorMessage } from '#renderer/data/error-message.ts'
import { ofType, watchUpdates } from '#renderer/data/events.ts'
import { t } from '#renderer/data/texts.ts'
import { timeLimits } from '#renderer/data/time-limits.ts'

/** The service is done with it, and waits for its user. */
export const isStuck = (recording: Pick<Meeting, 'status'> | null) =>
  recording?.status === 'failed' || recording?.status === 'uncertain'

/** A meeting's recording as the service has it, and another try when it got stuck. */
export function useRecording(id: string, onChange: () => void) {
  const api = useApi()
  const [recording, setRecording] = useState<Meeting | null>(null)
  const [error, setError] = useState('')
  const [isRetrying, setIsRetrying] = useState(false)
  const status = useRef<string>(undefined)
  const isGone = useRef(false)
  /** Another try and the live feed may ask at once: reads are numbered, and no answer replaces a newer one. */
  const asked = useRef(0)
  const shown = useRef(0)

  async function read() {
    const number = ++asked.current
    const path = requestPath('recordings', id)
    const next = await api<Meeting>(path).catch((failure: unknown) => {
      // Some meetings were never recorded.
      if (statusOf(failure) === 404) return null
      throw failure
    })
    if (isGone.current || number < shown.current) return next
    shown.current = number
    const former = status.current
    status.current = next?.status
    setRecording(next)
    setError('')
    if (former && former !== next?.status) onChange()
    return next
  }

  const refresh = useEffectEvent(() => read().catch((failure) => setError(t(chatErrorMessage(failure)))))
  useEffect(() => {
    isGone.current = false
    const end = watchUpdates(() => refresh(), ofType('recordings', 'recording-preferences'), true)
    return () => {
      isGone.current = true
      end()
    }
  }, [])

  async function retry() {
    setIsRetrying(true)
    setError('')
    try {
      const path = requestPath('recordings', id, 'retry')
      await api(path, 'POST', undefined, { timeoutMs: timeLimits.setting }).catch(async (failure) => {
        // What got no answer may have arrived.
        if (isStuck(await read())) throw failure
      })
      await read()
    } catch (failure) {
      setError(t(chatErrorMessage(failure)))
    }
    setIsRetrying(false)
  }

  return { recording, error, isRetrying, retry }
}
