import { useEffect, useEffectEvent, useState } from 'react'
import { useApi } from '#renderer/data/account.ts'
import { watchUpdates } from '#renderer/data/events.ts'
import { t, useLocale } from '#renderer/data/texts.ts'
import { LoadingSpinner } from '#renderer/kit/loading-spinner.tsx'

type Provisioning = { status: string; error?: string | null; bot_id?: string | null }

const messageOf = (error: unknown) => (error instanceof Error ? error.message : String(error))

/** Waits while the service sets up a new account's workspace. */
export function WorkspaceSetup({ onReady }: { onReady: (bot?: string) => void }) {
  useLocale()
  const api = useApi()
  const [error, setError] = useState('')
  const [retrying, setRetrying] = useState(false)
  const ready = useEffectEvent(onReady)

  useEffect(() => {
    let isOver = false
    async function read() {
      try {
        const { status, error, bot_id } = await api<Provisioning>('/account/provisioning')
        if (isOver) return
        if (status === 'ready') {
          isOver = true
          ready(bot_id ?? undefined)
        } else if (status === 'failed') {
          setError(error || t('Workspace setup could not finish. Please try again.'))
        } else {
          setError('')
        }
      } catch (failure) {
        if (!isOver) setError(messageOf(failure))
      }
    }
    const stop = watchUpdates(read, ({ event_type }) => event_type === 'provisioning', true)
    return () => {
      isOver = true
      stop()
    }
  }, [api])

  async function retry() {
    setRetrying(true)
    try {
      await api('/account/provisioning/retry', 'POST')
      setError('')
    } catch (failure) {
      setError(messageOf(failure))
    }
    setRetrying(false)
  }

  return (
    <main className="gate">
      <LoadingSpinner label={t('Setting up workspace')} size={30} />
      {error && (
        <>
          <p role="alert">{t(error)}</p>
          <button type="button" className="button primary" disabled={retrying} onClick={() => void retry()}>
            {retrying ? t('Retrying…') : t('Try again')}
          </button>
        </>
      )}
    </main>
  )
}
