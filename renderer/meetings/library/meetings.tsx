/*
 * Shows the library's list, the one meeting or calendar event that is open, or a few rows inside a
 * message's dialog. The list stays mounted but hidden while something is open, so coming back is
 * quick and finds it as it was. Its rows pass through three steps: those that belong here, then
 * what has begun apart from what is ahead, then what a search has found. The search only marks
 * rows and the groups hide the others.
 */
import { StickyNote } from 'lucide-react'
import { Activity, useEffect, useMemo } from 'react'
import type { Meeting } from '#common/records/meeting.ts'
import { useApp } from '#renderer/app/app.ts'
import { t, useLocale } from '#renderer/data/texts.ts'
import { ColumnPage } from '#renderer/kit/column-page.tsx'
import { ErrorBoundary } from '#renderer/kit/error-boundary.tsx'
import { NoContent } from '#renderer/kit/no-content.tsx'
import { useEver } from '#renderer/kit/use-ever.ts'
import { ComingUp } from '../agenda/coming-up.tsx'
import { useMinutes } from '../agenda/use-calendar.ts'
import { EventDetail } from '../detail/event-detail.tsx'
import { OpenMeeting } from '../detail/open-meeting.tsx'
import { meetings, useMeetings } from '../meetings.ts'
import { openEvent, openMeeting } from '../navigation.ts'
import { matchesMeeting } from '../rules/library-search.ts'
import { useToastForError } from '../use-toast-for-error.ts'
import { Breadcrumb } from './breadcrumb.tsx'
import type { LibraryScreenProps } from './library-screen.ts'
import { MeetingGroups } from './meeting-groups.tsx'
import { useMeetingList } from './use-meeting-list.ts'
import { useReturnToRow } from './use-return-to-row.ts'
import './library.css'

/** The user's meetings, or the one that is open. */
export function Meetings({ references, group }: LibraryScreenProps) {
  useLocale()
  const { meetingTarget, calendarEvent } = useApp((place) => place)
  // In a dialog nothing counts as open, so its rows are shown even while a meeting is open behind
  // it.
  const openId = group ? undefined : meetingTarget?.id || calendarEvent?.id
  useReturnToRow(openId)
  // A page loaded straight at a meeting doesn't draw the list until the user first goes back. From
  // then on it is kept.
  const wasListed = useEver(!openId)
  if (group) {
    return (
      <div className="meetings-group">
        <MeetingList references={references} group={group} />
      </div>
    )
  }
  const page = { label: t('Meetings'), className: 'meetings meeting-library' }
  // The event comes first here, as it does in what is drawn below. Being the key as well, it gives
  // each meeting or event a page of its own with its own scroll position.
  const scrollKey = `meetings:${calendarEvent?.id ?? openId}`
  return (
    <>
      {wasListed && (
        // Thousands of rows take long to go and to come back, so they stay.
        <Activity mode={openId ? 'hidden' : 'visible'}>
          <ColumnPage {...page} scrollKey="meetings:list">
            <MeetingList references={references} />
          </ColumnPage>
        </Activity>
      )}
      {openId && (
        <ColumnPage key={scrollKey} {...page} scrollKey={scrollKey} bar={<Breadcrumb />}>
          {/* The way back stays: a page that is loaded anew returns to the meeting, also to one that can't be drawn. */}
          <ErrorBoundary>
            {calendarEvent ? (
              <EventDetail event={calendarEvent} />
            ) : (
              meetingTarget && (
                <OpenMeeting key={meetingTarget.nonce} target={meetingTarget} references={references} />
              )
            )}
          </ErrorBoundary>
        </ColumnPage>
      )}
    </>
  )
}

function MeetingList({ references, group }: LibraryScreenProps) {
  const list = useMeetingList()
  const search = useMeetings((state) => state.search)
  const { loading, error, refresh, directory } = list
  // The search field belongs to the library. A dialog ignores it and narrows its rows by the
  // group's own query, on titles only.
  const query = group ? '' : search
  const own = useMemo(
    () =>
      group
        ? list.meetings.filter(
            ({ id, title }) =>
              group.ids.includes(id) && title.toLowerCase().includes(group.query.toLowerCase()),
          )
        : list.meetings,
    [list.meetings, group],
  )
  const now = useMinutes()
  const { listed, upcoming } = useMemo(() => {
    // A meeting may have begun, and ended, since the last minute.
    const time = Math.max(now.getTime(), Date.now())
    // A start that is missing or can't be read gives NaN, which is neither before nor after any
    // time. Meetings on this computer and those of a group are therefore let through below without
    // asking for their start.
    const start = ({ started_at }: Meeting) => Date.parse(started_at ?? '')
    return {
      listed: own.filter((meeting) => group || meeting.local || start(meeting) <= time),
      upcoming: own.filter((meeting) => start(meeting) > time),
    }
  }, [own, group, now])
  // Undefined means that nobody searches, and an empty set that nothing was found. The two must
  // stay apart, since the first shows every row and the second none.
  const found = useMemo(() => {
    if (!query.trim()) return undefined
    return new Set(listed.filter((row) => matchesMeeting(query, row, directory)).map(({ id }) => id))
  }, [listed, query, directory])
  // Counts what is ahead too, so a library with only upcoming meetings has content although
  // nothing is listed yet.
  const hasContent = own.length > 0
  // With rows on screen an error is told in a toast and they stay. Without any it takes their
  // place below, with a way to try again.
  useToastForError(hasContent ? error : '')
  useEffect(() => {
    // A dialog holds only some of the rows, so it must not decide whether the library has content.
    if (!group) meetings().setContent(hasContent)
  }, [group, hasContent])

  // Loading and errors fill the page only while there are no rows at all. The groups get every
  // listed meeting even when a search finds none, so their rows remain drawn behind the message
  // and return at once.
  return (
    <>
      {!group && (
        <ComingUp searchQuery={query} meetings={upcoming} open={openMeeting} openEvent={openEvent} />
      )}
      {loading && own.length === 0 ? (
        <NoContent waitingFor={t('Loading content')} />
      ) : error && own.length === 0 ? (
        <NoContent icon={StickyNote} error={error} onRetry={() => void refresh()} />
      ) : (
        (found ? found.size : listed.length) === 0 && (
          <NoContent icon={StickyNote}>
            <p>{query.trim() ? t('No matches found.') : t('Your meeting notes will appear here')}</p>
          </NoContent>
        )
      )}
      {listed.length > 0 && (
        <MeetingGroups
          meetings={listed}
          found={found}
          directory={directory}
          references={references}
          canRemove={group === undefined}
        />
      )}
    </>
  )
}
