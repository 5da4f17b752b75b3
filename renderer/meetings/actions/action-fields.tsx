/*
 * The parts from which a row of an action is put together: its box to tick, where it comes from,
 * its due date and its assignee. They hold no state of their own: the action comes in as a prop,
 * and a change goes out through `meetings().actions`, which shows it at once and takes it back
 * when it fails. The tick and the assignee go through `choose` and are held off while the action's
 * id is in the store's `waiting` list. The due date goes through `saveText` with a draft of its
 * own and doesn't look at that list.
 */
import { Clock, Hash } from 'lucide-react'
import { useStore } from 'zustand'
import type { ActionItem } from '#common/records/action-item.ts'
import { t } from '#renderer/data/texts.ts'
import { dayText } from '#renderer/kit/dates.ts'
import { InlineText } from '#renderer/kit/editors/inline-text.tsx'
import { IconButton } from '#renderer/kit/icon-button.tsx'
import { LoadingSpinner } from '#renderer/kit/loading-spinner.tsx'
import { MeetingPlatformIcon } from '#renderer/kit/meeting-platform-icon.tsx'
import { PersonTooltip } from '#renderer/kit/person-tooltip.tsx'
import { useToday } from '#renderer/kit/use-today.ts'
import type { ComposerReferences } from '../library/library-screen.ts'
import { meetings } from '../meetings.ts'
import { openMeeting } from '../navigation.ts'
import { AssigneePicker } from '../people/assignee-picker.tsx'
import { dueUrgency } from './action-list.ts'

/* What a row has in every layout */

/** Whether a choice or the removal of this action is under way. */
export const useIsWaiting = ({ id }: ActionItem) =>
  useStore(meetings().actions.store, ({ waiting }) => waiting.includes(id))

/** The box to tick, or what shows that a bot is at it. */
export function ActionState({ action }: { action: ActionItem }) {
  const isWaiting = useIsWaiting(action)
  const { content, completed, activity } = action
  // Once completed, an action has its box again even if `activity` still says 'working', so that
  // the tick can be taken back.
  if (activity === 'working' && !completed) {
    return (
      <span className="state" title={t('A bot is working on this action')}>
        <LoadingSpinner label={t('Working on {{v0}}', { v0: content })} />
      </span>
    )
  }

  // `aria-disabled` stops no click, so the check of `isWaiting` has to. `choose` has already
  // undone the tick and reported the failure when it rejects; the empty `catch` keeps that from
  // surfacing as an unhandled rejection.
  function toggle() {
    // The box shows how it went, and a toast says why.
    if (!isWaiting)
      meetings()
        .actions.choose(action, { completed: !completed })
        .catch(() => {})
  }

  return (
    <label className="state">
      <input
        type="checkbox"
        className="checkbox"
        // Nothing for the browser to keep, as with the texts beside it.
        autoComplete="off"
        aria-label={t('Complete {{v0}}', { v0: content })}
        // Disabled it would lose the focus.
        aria-disabled={isWaiting}
        checked={completed}
        onChange={toggle}
      />
    </label>
  )
}

type OriginProps = {
  action: ActionItem
  /**
   * Without it the button is shown disabled.
   */
  onReference: ComposerReferences['toggle']
  /**
   * Leaves out the button to the meeting even where the action has one.
   */
  withoutMeeting?: boolean
}

/** Where the action comes from, and the way to speak of it in the chat. */
export function ActionOrigin({ action, onReference, withoutMeeting }: OriginProps) {
  // The button to the meeting needs both the id and the title; with either missing there is none.
  const { id, meeting_id, meeting_title, meeting_source } = action
  return (
    <>
      {meeting_id && meeting_title && !withoutMeeting && (
        <button
          type="button"
          className="source"
          title={meeting_title}
          onClick={() => openMeeting(meeting_id, id)}
        >
          <MeetingPlatformIcon source={meeting_source} />
          <span>{meeting_title}</span>
        </button>
      )}
      <PersonTooltip name={t('Reference action in chat')}>
        <IconButton
          className="small reference"
          title={t('Reference action in chat')}
          disabled={!onReference}
          // Whoever is writing in the composer goes on there.
          onMouseDown={(event) => event.preventDefault()}
          onClick={() => onReference?.(referenceTo(action))}
        >
          <Hash aria-hidden />
        </IconButton>
      </PersonTooltip>
    </>
  )
}

/**
 * What the composer gets of an action. The default makes `meetingId` an empty string where the
 * field is undefined; a null would pass through as it is.
 */
export const referenceTo = ({ id, content, meeting_id = '' }: ActionItem) => ({
  kind: 'action-item' as const,
  id,
  title: content,
  source: '',
  meetingId: meeting_id,
})

export function ActionDueDate({ action }: { action: ActionItem }) {
  const { actions } = meetings()
  // Empty for a date that has time, which is why a missing date gets the class 'unset' instead: on
  // 10 March, the 11th gives 'due-soon' and the 12th nothing.
  const urgency = dueUrgency(action, useToday())
  return (
    <InlineText
      draftKey={actions.draftKey(action, 'due_date')}
      value={action.due_date ?? ''}
      label={t('Action due date')}
      title={t('Due date')}
      type="date"
      className={`due ${action.due_date ? urgency : 'unset'}`}
      placeholder={t('Due on')}
      placeholderIcon={<Clock aria-hidden />}
      displayValue={(day) => (
        <>
          <Clock aria-hidden />
          {dayText(day)}
        </>
      )}
      save={(day, replaced) => actions.saveText(action, 'due_date', day, replaced)}
    />
  )
}

export function ActionAssignee({ action, showName }: { action: ActionItem; showName?: boolean }) {
  // Choosing nobody sends an empty name and a null id, so both fields are in every choice and the
  // former person's name can't stay beside a cleared id.
  const isWaiting = useIsWaiting(action)
  return (
    <AssigneePicker
      value={action.assignee_person_id}
      name={action.assignee}
      showName={showName}
      disabled={isWaiting}
      onChange={(person) =>
        meetings().actions.choose(action, {
          assignee: person?.name ?? '',
          assignee_person_id: person?.id ?? null,
        })
      }
    />
  )
}
