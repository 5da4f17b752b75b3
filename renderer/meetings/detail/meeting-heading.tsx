/*
 * Draws the top of a meeting: title, time or progress, attendees, the state of its recording and a
 * way to retry failed processing. Which of these appear follows from three things: whether the
 * meeting is still local, whether its full record is pending, and whether it is being recorded
 * right now. The title can be edited once the record is complete, and its changes are saved
 * through the shared meeting changes. The recording panel asks for a fresh record through refresh,
 * which the owner of the data provides.
 */
import { Calendar, Clock } from 'lucide-react'
import type { Meeting } from '#common/records/meeting.ts'
import { app } from '#renderer/app/app.ts'
import { useLiveRecording } from '#renderer/data/live-recording.ts'
import { usePhoneLayout } from '#renderer/data/platform.ts'
import { t } from '#renderer/data/texts.ts'
import { timeText } from '#renderer/kit/dates.ts'
import { InlineText, WrappingField } from '#renderer/kit/editors/inline-text.tsx'
import { takeLostFocus } from '#renderer/kit/return-focus.ts'
import { StatusLine } from '#renderer/kit/status-line.tsx'
import { useOperation } from '#renderer/kit/use-operation.ts'
import { MeetingProcessing } from '../library/meeting-processing.tsx'
import { meetings } from '../meetings.ts'
import { duration, people } from '../rules/meeting-facts.ts'
import { processingMessage } from '../rules/meeting-state.ts'
import { Attendees } from './attendees.tsx'
import { draftKey } from './draft-key.ts'
import { fullDate } from './event-detail.tsx'
import { MeetingOptions } from './meeting-options.tsx'
import { RecordingPanel } from './recording-panel.tsx'

/**
 * The error is passed on to the recording panel as already known; the heading itself doesn't draw
 * it.
 */
type HeadingProps = {
  meeting: Meeting
  /** The full record is still on its way. */
  isPending: boolean
  /** Why it couldn't be read, which is told elsewhere. */
  error: string
  refresh: () => Promise<unknown>
}

export function MeetingHeading({ meeting, isPending, error, refresh }: HeadingProps) {
  const isPhone = usePhoneLayout()
  // The service takes a meeting that is still being recorded here for one that is being uploaded.
  const isRunning = useLiveRecording()?.live?.id === meeting.id
  // Progress takes the place of date and time, and also hides the panel's own status so that it
  // isn't told twice. A running recording hides that status too, but keeps its date and time.
  const isProcessing = !isRunning && processingMessage(meeting) !== undefined
  // The title stays read-only while the meeting is local or pending, so no edit starts from an
  // incomplete record. Placeholder attendees need a pending record with neither participants nor
  // utterances: an empty list of participants already counts as an answer and draws none.
  return (
    <header className="meeting-heading">
      <div className="title-line">
        <h1 className="meeting-title" aria-label={meeting.title} tabIndex={-1} ref={takeLostFocus}>
          {meeting.local || isPending ? (
            <span className="inline-text">
              <WrappingField
                readOnly
                aria-label={t('Meeting title')}
                title={meeting.title}
                value={meeting.title}
              />
            </span>
          ) : (
            <InlineText
              draftKey={draftKey(meeting, 'title')}
              value={meeting.title}
              label={t('Meeting title')}
              placeholder={t('Meeting title')}
              maxLength={240}
              save={(title, replaced) => meetings().changes.saveTitle(meeting, title, replaced)}
            />
          )}
        </h1>
        {isPhone && !meeting.local && <MeetingOptions meeting={meeting} />}
      </div>
      {isProcessing ? (
        <p className="meeting-meta">
          <MeetingProcessing meeting={meeting} />
        </p>
      ) : (
        <Meta meeting={meeting} />
      )}
      {people(meeting).length > 0 ? (
        <Attendees key={meeting.id} meeting={meeting} />
      ) : (
        isPending && !meeting.participants && !meeting.utterances && <LoadingAttendees />
      )}
      <RecordingPanel
        meeting={meeting}
        hidesStatus={isRunning || isProcessing}
        knownError={error}
        onChange={() => void refresh()}
      />
      <FailedProcessing meeting={meeting} />
      {meeting.local && (
        <p className="meeting-note">
          {t('Notes and transcript will appear after the recording is uploaded and processed.')}
        </p>
      )}
    </header>
  )
}

/**
 * Draws nothing for a meeting without a start. Minutes are rounded up, so 61 seconds read as 2
 * min, and a duration of 0 leaves the time standing alone.
 */
function Meta({ meeting }: { meeting: Meeting }) {
  const { started_at } = meeting
  if (!started_at) return null
  const minutes = Math.ceil(duration(meeting) / 60)
  return (
    <p className="meeting-meta">
      <span>
        <Calendar aria-hidden />
        {fullDate(started_at)}
      </span>
      <span>
        <Clock aria-hidden />
        {timeText(started_at)}
        {minutes > 0 && t(' · {{v0}} min', { v0: minutes })}
      </span>
    </p>
  )
}

/** Somebody was there; who, is on its way. */
function LoadingAttendees() {
  // The three chips are a fixed placeholder and say nothing of how many people attended. The label
  // on the status role tells screen readers what the empty chips can't.
  return (
    <div className="attendees" role="status" aria-label={t('Loading content')}>
      {[1, 2, 3].map((each) => (
        <span key={each} className="attendee-chip unknown" />
      ))}
    </div>
  )
}

/**
 * Offers the retry for processing that ended without a result. A missing status counts as an empty
 * string, which isn't in the list, so nothing is drawn.
 */
function FailedProcessing({ meeting }: { meeting: Meeting }) {
  // Stands before the early return because React needs the same hooks in the same order at every
  // render.
  const { busy, run } = useOperation()
  // The failure is caught inside the operation, so it is reported by the app and the operation
  // still ends normally.
  const retry = () => run(() => meetings().changes.process(meeting).catch(app().fail))
  if (!['failed', 'stopped', 'canceled'].includes(meeting.processing_status ?? '')) return null
  return (
    <StatusLine
      tone="danger"
      action={t('Retry')}
      actionLabel={t('Retry meeting processing')}
      isRetrying={busy}
      onAction={() => void retry()}
    >
      {t('Meeting processing failed, please try again.')}
    </StatusLine>
  )
}
