/*
 * Draws an open meeting as a heading and, unless it is still local, two tabs over one panel. The
 * tab, the search and the last moment jumped to live in MeetingDetail, so a time chosen in the
 * notes can switch to the transcript and point at the passage spoken then. Drawing is staged: the
 * heading comes first, the notes once the record is there and the heading is painted, the hidden
 * transcript one step later. Edits to the notes go through a draft key that the tab tools and the
 * handling of deleted meetings use too.
 */
import { useEffect, useState } from 'react'
import type { Meeting } from '#common/records/meeting.ts'
import type { MeetingTarget } from '#renderer/app/place.ts'
import { usePhoneLayout } from '#renderer/data/platform.ts'
import { t, useLocale } from '#renderer/data/texts.ts'
import { MeetingEditor } from '#renderer/kit/editors/meeting-editor.tsx'
import { MobileAnimatedList } from '#renderer/kit/mobile-animated-list.tsx'
import { NoContent } from '#renderer/kit/no-content.tsx'
import { ActionRow } from '../actions/action-row.tsx'
import type { ComposerReferences } from '../library/library-screen.ts'
import { meetings } from '../meetings.ts'
import { draftKey } from './draft-key.ts'
import { MeetingHeading } from './meeting-heading.tsx'
import { MeetingTabs } from './meeting-tabs.tsx'
import { showPassage } from './show-passage.ts'
import type { Tab } from './tab-content.ts'
import { Transcript } from './transcript.tsx'
import { useAfterPaint } from './use-after-paint.ts'
import './meeting-detail.css'

/**
 * Handed down by OpenMeeting, which decides where the meeting comes from and when it counts as
 * pending.
 */
type DetailProps = {
  meeting: Meeting
  target: MeetingTarget
  references: ComposerReferences
  /** Only what the list knows is there yet. */
  isPending: boolean
  error: string
  refresh: () => Promise<unknown>
}

/** One meeting: what was decided, and what was said. The heading is drawn first, the transcript last. */
export function MeetingDetail(props: DetailProps) {
  // The target's tab and query merely start the state below; React ignores later values of them
  // while this stays mounted. The target's actionId is read anew at each render.
  const { meeting, target, references, isPending, error, refresh } = props
  useLocale()
  const [tab, setTab] = useState<Tab>(target.tab)
  const [query, setQuery] = useState(target.query)
  const [moment, setMoment] = useState<{ seconds: number; passage: number }>()
  // The second wait gets the id only after the first has passed, so the two run one after the
  // other. The first holds back the panel, the second a transcript that nobody has chosen yet.
  // Choosing its tab draws it without the second wait.
  const isPainted = useAfterPaint(meeting.id)
  const isCalm = useAfterPaint(isPainted ? meeting.id : undefined)
  const isWaiting = isPending || !isPainted

  // A passage includes its start but not its end. With passages of 0 to 5 and 5 to 9 seconds,
  // second 5 belongs to index 1. A time in a gap, or a meeting without utterances, gives -1: the
  // transcript still opens with that moment, but no passage is shown.
  function seek(seconds: number) {
    const passage = meeting.utterances?.findIndex(({ start, end }) => start <= seconds && seconds < end) ?? -1
    // A new object each time, so choosing the same second again runs the effect below once more.
    setMoment({ seconds, passage })
    setTab('transcript')
    setQuery('')
  }
  // Waits for the render that opens the transcript tab, since the passage may not be in the
  // document before. What showPassage returns goes to React as the cleanup, to run before the next
  // moment or on unmounting.
  useEffect(() => {
    if (moment && moment.passage >= 0) return showPassage(moment.passage)
  }, [moment])

  return (
    <article className="meeting-detail">
      <MeetingHeading meeting={meeting} isPending={isWaiting} error={error} refresh={refresh} />
      {!meeting.local && (
        <>
          <MeetingTabs meeting={meeting} tab={tab} isPending={isWaiting} onSelect={setTab} />
          <div id="meeting-panel" role="tabpanel" aria-labelledby={`meeting-tab-${tab}`}>
            {!isWaiting ? (
              <>
                <div hidden={tab !== 'notes'}>
                  <Notes
                    meeting={meeting}
                    references={references}
                    highlighted={target.actionId}
                    onSeek={seek}
                  />
                </div>
                {(isCalm || tab === 'transcript') && (
                  <div hidden={tab !== 'transcript'}>
                    <Transcript
                      meeting={meeting}
                      query={query}
                      onSearch={setQuery}
                      moment={moment}
                      isShown={tab === 'transcript'}
                    />
                  </div>
                )}
              </>
            ) : error ? (
              <NoContent error={error} onRetry={() => void refresh()} />
            ) : (
              <NoContent waitingFor={t('Loading content')} />
            )}
          </div>
        </>
      )}
    </article>
  )
}

type NotesProps = Pick<DetailProps, 'meeting' | 'references'> & {
  highlighted?: string
  onSeek: (seconds: number) => void
}

/**
 * Leaves out the section of actions when there are none, while the editor stays, so notes can be
 * started from nothing. Saving passes on the replaced text as well as the new one.
 */
function Notes({ meeting, references, highlighted, onSeek }: NotesProps) {
  const isPhone = usePhoneLayout()
  return (
    <div className="meeting-notes">
      {!!meeting.action_items?.length && (
        <section className="meeting-actions">
          <h2>{t('Actions')}</h2>
          <MobileAnimatedList as="ul" allSizes>
            {meeting.action_items.map((action) => (
              <ActionRow
                key={action.id}
                action={action}
                isReferenced={references.has('action-item', action.id)}
                onReference={references.toggle}
                inMeeting
                isHighlighted={action.id === highlighted}
                onSeek={onSeek}
              />
            ))}
          </MobileAnimatedList>
        </section>
      )}
      <MeetingEditor
        draftKey={draftKey(meeting, 'notes')}
        value={meeting.notes ?? ''}
        label={t('Meeting notes')}
        placeholder={t('Click to add meeting notes…')}
        toolbar={isPhone ? 'none' : 'cursor'}
        save={(notes, replaced) => meetings().changes.saveNotes(meeting, notes, replaced)}
      />
    </div>
  )
}
