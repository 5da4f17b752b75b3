/*
 * Draws one meeting as a row of the library: avatar, title, a soft line below it, and at the end
 * its time and controls. The same row serves both layouts. On a wide screen its buttons refer to
 * the meeting or remove it, while on a phone the row is wrapped in a swipe that offers both.
 * Failures to remove go to the app's own report in either case, so the row handles none itself.
 */
import { Calendar, Hash } from 'lucide-react'
import { memo, useEffect, useState } from 'react'
import type { Meeting } from '#common/records/meeting.ts'
import type { Person } from '#common/records/person.ts'
import { app } from '#renderer/app/app.ts'
import { usePhoneLayout } from '#renderer/data/platform.ts'
import { t } from '#renderer/data/texts.ts'
import { dayText, lengthText, timeText } from '#renderer/kit/dates.ts'
import { IconButton } from '#renderer/kit/icon-button.tsx'
import { ManageButton } from '#renderer/kit/manage-button.tsx'
import { MeetingPlatformIcon, meetingPlatformIcon } from '#renderer/kit/meeting-platform-icon.tsx'
import { PersonAvatar } from '#renderer/kit/person-avatar.tsx'
import { PersonTooltip } from '#renderer/kit/person-tooltip.tsx'
import { SwipeReference } from '#renderer/kit/phone/swipe-reference.tsx'
import { RemoveButton } from '#renderer/kit/remove-button.tsx'
import { meetingFailed } from '../meeting-failure-alerts.ts'
import { openMeeting } from '../navigation.ts'
import { duration, people } from '../rules/meeting-facts.ts'
import { processingMessage } from '../rules/meeting-state.ts'
import { avatarPerson } from '../rules/people-matching.ts'
import type { ComposerReferences } from './library-screen.ts'
import { MeetingProcessing } from './meeting-processing.tsx'

type RowProps = {
  meeting: Meeting
  directory: readonly Person[]
  isReferenced: boolean
  onReference: ComposerReferences['toggle']
  /** What the heading above leaves to be told of its date. */
  tells: 'day' | 'time' | 'both'
  /** Missing where meetings can't be removed. */
  onRemove?: (meeting: Meeting) => Promise<void>
}

/**
 * Memoized, so a row is drawn again only when a prop changes by identity or something it
 * subscribes to does. Callers should pass functions that stay the same, or every row of a long
 * list is drawn with each change.
 */
export const MeetingRow = memo(function MeetingRow(props: RowProps) {
  const { meeting, directory, isReferenced, onReference, tells, onRemove } = props
  const isPhone = usePhoneLayout()
  const { id, title, source = '', started_at, local } = meeting
  const refer = () => onReference?.({ kind: 'meeting', id, title, source, meetingId: '' })
  // A meeting that exists only on this computer can't be referred to, even while the composer
  // accepts references. This hides the button and disables the swipe alike.
  const canRefer = onReference !== undefined && !local
  const open = () => openMeeting(id)
  const seconds = duration(meeting)
  const [day, time] = [dayText(started_at), timeText(started_at)]
  // Under "Today" the heading has told the day, so only the time is left; under "Upcoming" both
  // are needed; elsewhere the day is enough.
  const when = tells === 'both' ? t('{{v0}} · {{v1}}', { v0: day, v1: time }) : tells === 'time' ? time : day

  // A press anywhere in the row opens the meeting, except on a button. Without that exception the
  // title would open it twice, and referring or removing would open it as well.
  const row = (
    // biome-ignore lint/a11y/noStaticElementInteractions: the button inside does the same; this only makes it larger.
    // biome-ignore lint/a11y/useKeyWithClickEvents: the button inside has the keyboard.
    <div
      className={isReferenced ? 'meeting-row referenced' : 'meeting-row'}
      onClick={({ target }) => target instanceof Element && !target.closest('button') && open()}
    >
      <MeetingAvatar meeting={meeting} directory={directory} />
      <button type="button" className="open-meeting" data-row={id} onClick={open}>
        <strong>{title}</strong>
        <span className="about">
          <Subtitle meeting={meeting} />
        </span>
      </button>
      <MeetingRowControls meeting={meeting} onRemove={isPhone ? undefined : onRemove}>
        {canRefer && (
          <IconButton
            className="small quick-reference"
            title={isReferenced ? t('Unreference') : t('Reference meeting in chat')}
            aria-description={title}
            aria-pressed={isReferenced}
            onClick={refer}
          >
            <Hash aria-hidden />
          </IconButton>
        )}
        <span className="when">
          <time dateTime={started_at}>{when}</time>
          {seconds > 0 && <span>{lengthText(seconds)}</span>}
        </span>
      </MeetingRowControls>
    </div>
  )
  // The controls got no onRemove on a phone, so the swipe is the one way to remove there. It is
  // left undefined where removing isn't allowed.
  if (!isPhone) return row
  return (
    <SwipeReference
      referenced={isReferenced}
      disabled={!canRefer}
      deleted={title}
      onReference={refer}
      onDelete={onRemove && (() => onRemove(meeting).catch(app().fail))}
    >
      {row}
    </SwipeReference>
  )
})

/** One soft line: what the service is doing with the meeting, or who was there. */
function Subtitle({ meeting }: { meeting: Meeting }) {
  // The order matters: work in progress hides a failure, and a failure hides the people. Only a
  // row with neither shows its platform and who was there.
  if (processingMessage(meeting)) return <MeetingProcessing meeting={meeting} />
  if (meetingFailed(meeting)) return <span className="needs-attention">{t('Recording needs attention')}</span>
  return (
    <>
      {meetingPlatformIcon(meeting.source, navigator.userAgent) !== 'calendar' && (
        <MeetingPlatformIcon source={meeting.source} />
      )}
      <span>{people(meeting).join(', ') || t('Meeting notes and actions')}</span>
    </>
  )
}

function MeetingAvatar({ meeting, directory }: { meeting: Meeting; directory: readonly Person[] }) {
  // A meeting may have no avatar, and the empty object then leaves all three undefined. Without a
  // name there is nobody to look up, and a calendar icon is drawn.
  const { name, email, person_id } = meeting.avatar ?? {}
  if (!name)
    return (
      <span className="meeting-avatar">
        <Calendar aria-hidden />
      </span>
    )
  // The directory may not know this person. The name and email that came with the meeting then
  // fill the tooltip, and the avatar is drawn from the name.
  const person = avatarPerson(directory, name, person_id, meeting.id, meeting.title)
  return (
    <PersonTooltip name={person?.name || name} email={person?.email || email} isSelf={person?.is_self}>
      <span className="meeting-avatar">
        <PersonAvatar person={person} name={name} />
      </span>
    </PersonTooltip>
  )
}

type ControlsProps = {
  meeting: Meeting
  onRemove?: (meeting: Meeting) => Promise<void>
  children: React.ReactNode
}

/** What stands at a row's end, and behind "…" the way to remove it. */
function MeetingRowControls({ meeting, onRemove, children }: ControlsProps) {
  // Whether the remove button stands in place of the time and the reference button. An Activity
  // that hides the list keeps this state but runs the cleanup of effects, which is what the effect
  // below uses to close it.
  const [isManaging, setManaging] = useState(false)
  const [isRemoving, setRemoving] = useState(false)
  // The list is only hidden while a meeting is open.
  useEffect(() => (isManaging ? () => setManaging(false) : undefined), [isManaging])
  // This return has to stay below the hooks: onRemove comes and goes with the phone layout, and
  // React needs the same hooks in each render.
  if (!onRemove) return <div className="meeting-row-controls">{children}</div>

  // The remove button stays in place until the request has ended, and "…" is disabled so that
  // nobody cancels halfway. As the failure is caught, the two lines after it run in either case
  // and the usual controls return.
  async function remove() {
    setRemoving(true)
    // The row is back by then, and why is told.
    await onRemove?.(meeting).catch(app().fail)
    setRemoving(false)
    setManaging(false)
  }

  return (
    <div className="meeting-row-controls">
      {isManaging ? <RemoveButton isRemoving={isRemoving} onClick={() => void remove()} /> : children}
      <ManageButton
        title={t(isManaging ? 'Cancel removing {{v0}}' : 'Manage {{v0}}', { v0: meeting.title })}
        isManaging={isManaging}
        disabled={isRemoving}
        onClick={() => setManaging(!isManaging)}
      />
    </div>
  )
}
