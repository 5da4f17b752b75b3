/*
 * Shows an error text in a status line with a Retry action, which is left out when `canRetry` is
 * false. While `settings.retry()` is pending, the line is told that a retry is running.
 */
import { useState } from 'react'
import { t } from '#renderer/data/texts.ts'
import { StatusLine } from '#renderer/kit/status-line.tsx'
import type { Settings } from './settings.ts'

type SettingsErrorProps = { settings: Settings; text: string; canRetry?: boolean }

/** What went wrong last, in view wherever the content is scrolled to. */
export function SettingsError({ settings, text, canRetry = true }: SettingsErrorProps) {
  const [isRetrying, setRetrying] = useState(false)
  async function retry() {
    setRetrying(true)
    await settings.retry()
    setRetrying(false)
  }
  return (
    <StatusLine
      tone="danger"
      className="settings-error"
      action={canRetry ? t('Retry') : undefined}
      onAction={() => void retry()}
      isRetrying={isRetrying}
    >
      {text}
    </StatusLine>
  )
}
