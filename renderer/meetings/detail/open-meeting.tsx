/*
 * Works out which record stands for the opened meeting and hands it to the detail view. A
 * recording still pending on this computer comes first, then the service's answer, and until that
 * is there, the entry of the list. Live updates refresh the answer, so a meeting can also vanish
 * while open; effects then close it. The meeting is announced to the app as the active one for as
 * long as this is mounted.
 */
import { StickyNote } from 'lucide-react'
import { useEffect, useMemo } from 'react'
import { app } from '#renderer/app/app.ts'
import type { MeetingTarget } from '#renderer/app/place.ts'
import { ofType, useLiveUpdates, whileSeen } from '#renderer/data/events.ts'
import { library } from '#renderer/data/library.ts'
import { useLibraryResource } from '#renderer/data/library-cache.ts'
import { useLiveRecording } from '#renderer/data/live-recording.ts'
import { t } from '#renderer/data/texts.ts'
import { useWebMeetingView } from '#renderer/data/web-notifications.ts'
import { NoContent } from '#renderer/kit/no-content.tsx'
import type { ComposerReferences } from '../library/library-screen.ts'
import { localMeeting } from '../library/meeting-list.ts'
import { closeMeeting } from '../navigation.ts'
import { isMeetingHistoryAvailable } from '../rules/meeting-state.ts'
import { useToastForError } from '../use-toast-for-error.ts'
import { leaveDeletedMeeting } from './leave-deleted-meeting.ts'
import { MeetingDetail } from './meeting-detail.tsx'
import './meeting-detail.css'

type OpenMeetingProps = { target: MeetingTarget; references: ComposerReferences }

/** Finds the meeting that the user opened: at the service, or still on this computer. */
export function OpenMeeting({ target, references }: OpenMeetingProps) {
  const { id } = target
  const pending = useLiveRecording()?.pending.find((recording) => recording.id === id)
  // Kept until the pending recording changes, so other renders pass on the same meeting object.
  const local = useMemo(() => pending && localMeeting(pending), [pending])
  // The service hears of it when it has arrived there.
  const full = useLibraryResource(local ? null : library.meeting(id))
  const listed = useLibraryResource(library.meetings, true)
  useLiveUpdates(full.refresh, whileSeen(ofType('meetings', 'action-items', 'runs', 'recordings')))

  // What the list remembers counts until the service has answered: the meeting may have gone meanwhile.
  const saved = full.data === undefined ? listed.data?.find((meeting) => meeting.id === id) : full.data
  const known = local ?? saved
  const meeting = known && isMeetingHistoryAvailable(known) ? known : undefined
  // Takes a finished answer without a usable meeting. While loading, or while the recording is
  // local, nothing is closed.
  const isGone = !local && !full.loading && full.data !== undefined && !meeting
  const isDeleted = isGone && full.data === null
  // A null answer means deletion, which is told to the user along with an offer to keep the notes.
  // A record that exists but isn't available in the history just closes.
  useEffect(() => {
    if (isDeleted) void leaveDeletedMeeting(id)
    else if (isGone) closeMeeting()
  }, [id, isGone, isDeleted])

  useWebMeetingView(app().account.id ?? '', meeting?.id)
  // A toast is for a failure behind a record already shown in full. Without one, the error appears
  // in place of the content, with a retry.
  useToastForError(meeting && full.data ? full.error : '')

  const title = meeting?.title ?? t('Meeting')
  const source = meeting?.source ?? ''
  // Depends on the plain values, so a refresh that brings a new object with the same title and
  // source doesn't announce it again. The cleanup also runs before each change, clearing the old
  // entry before the new one is set.
  useEffect(() => {
    const { set } = app()
    set({ activeMeeting: { kind: 'meeting', id, title, source } })
    return () => set({ activeMeeting: null })
  }, [id, title, source])

  if (meeting)
    return (
      <MeetingDetail
        meeting={meeting}
        target={target}
        references={references}
        isPending={!local && !full.data}
        error={full.error}
        refresh={full.refresh}
      />
    )
  // No record to draw yet: the title is the general word for a meeting, above either the error
  // with its retry or the sign of loading.
  return (
    <article className="meeting-detail">
      <header className="meeting-heading">
        <h1 className="meeting-title">{title}</h1>
      </header>
      {full.error ? (
        <NoContent icon={StickyNote} error={full.error} onRetry={() => void full.refresh()} />
      ) : (
        <NoContent waitingFor={t('Loading content')} />
      )}
    </article>
  )
}
