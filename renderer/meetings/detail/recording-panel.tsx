/*
 * Shows how the recording of one meeting gets on and offers another try when it is stuck. The
 * meeting's id is first looked for among the recordings still pending on this computer: a match is
 * drawn from that live snapshot, anything else is read from the service through useRecording. Both
 * views consist of a status line with an optional Retry and an error line below, and both report
 * progress through the same onChange. Once a recording leaves the pending list, the next render
 * swaps the local view for the service's.
 */
import { useState } from 'react'
import type { PendingRecording, RecordingStateSnapshot } from '#bridge/contract.ts'
import type { Meeting } from '#common/records/meeting.ts'
import { desktop } from '#renderer/data/desktop.ts'
import { chatErrorMessage } from '#renderer/data/error-message.ts'
import { useLiveRecording } from '#renderer/data/live-recording.ts'
import { t, useLocale } from '#renderer/data/texts.ts'
import { ErrorLine } from '#renderer/kit/error-line.tsx'
import { StatusLine } from '#renderer/kit/status-line.tsx'
import { isMeetingHistoryAvailable } from '../rules/meeting-state.ts'
import { isStuck, useRecording } from './use-recording.ts'
import './recording-panel.css'

type RecordingPanelProps = {
  meeting: Meeting
  /** What the service does is told elsewhere. */
  hidesStatus: boolean
  /** An outage keeps both the meeting and its recording from being read, and is told once. */
  knownError?: string
  /** The recording has got on: read the meeting anew. */
  onChange: () => void
}

/** How a meeting's recording gets on, and what can be done when it doesn't. */
export function RecordingPanel({ meeting: { id }, hidesStatus, knownError, onChange }: RecordingPanelProps) {
  useLocale()
  const computer = useLiveRecording()
  const pending = computer?.pending.find((recording) => recording.id === id)
  // The key on either view gives another meeting fresh state, so a failure or a running retry
  // isn't carried over to it.
  return (
    <section className="recording-panel" aria-label={t('Meeting recordings')}>
      {computer && pending ? (
        <RecordingHere key={id} recording={pending} computer={computer} onChange={onChange} />
      ) : (
        <RecordingAtService key={id} {...{ id, hidesStatus, knownError, onChange }} />
      )}
    </section>
  )
}

type RecordingHereProps = {
  recording: PendingRecording
  computer: Pick<RecordingStateSnapshot, 'phase' | 'retryingId'>
  onChange: () => void
}

/** It still waits on this computer. */
export function RecordingHere({ recording, computer, onChange }: RecordingHereProps) {
  const { id, error, isUnwanted } = recording
  const [isTrying, setIsTrying] = useState(false)
  const [failure, setFailure] = useState('')
  const { phase, retryingId } = computer
  // isTrying covers the time from the click until the call ends; retryingId also covers a retry
  // that wasn't started here.
  const isRetrying = isTrying || retryingId === id
  // One retry at a time: a set retryingId blocks this even when it names another recording, and so
  // does a phase outside these three.
  const canRetry = !isUnwanted && !retryingId && ['idle', 'recording', 'paused'].includes(phase)
  const isUploading = isRetrying || (!isUnwanted && phase === 'uploading')
  // An empty error falls back on the general sentence, too. The error line below leaves out a
  // failure that reads the same as this.
  const problem = error || t('Recording upload incomplete. Your recording is saved on this computer.')

  async function retry() {
    setIsTrying(true)
    setFailure('')
    try {
      await desktop?.retryRecording?.(id)
      onChange()
    } catch (error) {
      setFailure(t(chatErrorMessage(error)))
    }
    // Reached after success and failure alike, because the catch doesn't throw again.
    setIsTrying(false)
  }

  return (
    <>
      <StatusLine
        tone={isUploading ? undefined : 'warning'}
        action={isRetrying || canRetry ? t('Retry') : undefined}
        actionLabel={t('Retry recording upload')}
        isRetrying={isRetrying}
        onAction={retry}
      >
        {isUploading ? t('Uploading recording…') : problem}
      </StatusLine>
      <ErrorLine role="status">{failure !== problem && failure}</ErrorLine>
    </>
  )
}

/**
 * Functions, so that t runs at each render and follows a change of language. A status without an
 * entry, such as 'ready', has no label.
 */
const labels: Record<string, (() => string) | undefined> = {
  uploading: () => t('Uploading recording'),
  queued: () => t('Waiting to process'),
  preparing: () => t('Preparing recording'),
  transcribing: () => t('Transcribing'),
  uncertain: () => t('Needs attention'),
  failed: () => t('Recording failed'),
}

type RecordingAtServiceProps = { id: string } & Omit<RecordingPanelProps, 'meeting'>

/** The service has it. */
export function RecordingAtService({ id, hidesStatus, knownError, onChange }: RecordingAtServiceProps) {
  // The hook calls onChange when a read finds another status than the one before, so not on the
  // first read.
  const { recording, error, isRetrying, retry } = useRecording(id, onChange)
  const { status = '' } = recording ?? {}
  const isShown = recording && isMeetingHistoryAvailable(recording) && status !== 'ready'
  const needsUser = isStuck(recording)
  // Status 'failed' with the error 'No audio' gives 'Recording failed — No audio'; a missing part
  // takes its dash along. With hidesStatus this is false, yet a stuck recording keeps its line,
  // because needsUser alone is enough to show Retry.
  const text = !hidesStatus && [labels[status]?.(), recording?.error].filter(Boolean).join(' — ')
  return (
    <>
      {isShown && (text || needsUser) && (
        <StatusLine
          tone={status === 'failed' ? 'danger' : needsUser ? 'warning' : undefined}
          action={needsUser ? t('Retry') : undefined}
          actionLabel={t('Retry recording processing')}
          isRetrying={isRetrying}
          onAction={retry}
        >
          {text}
        </StatusLine>
      )}
      <ErrorLine role="status">{error !== knownError && error}</ErrorLine>
    </>
  )
}
