/*
 * Draws an action as one line with its state, title, origin, due date and assignee, and opens it
 * to a card with the details. Two independent flags steer it: isExpanded mounts Details below the
 * line, and isManaging swaps due date and assignee for the remove button. Title and details are
 * edited in place and saved through the same saveText, told apart by the field names 'content' and
 * 'description'.
 */
import { Clock } from 'lucide-react'
import { useState } from 'react'
import { t } from '#renderer/data/texts.ts'
import { clockText } from '#renderer/kit/dates.ts'
import { InlineText } from '#renderer/kit/editors/inline-text.tsx'
import { MeetingEditor } from '#renderer/kit/editors/meeting-editor.tsx'
import { ManageButton } from '#renderer/kit/manage-button.tsx'
import { RemoveButton } from '#renderer/kit/remove-button.tsx'
import { findOpeners, returnFocus } from '#renderer/kit/return-focus.ts'
import { meetings } from '../meetings.ts'
import { ActionAssignee, ActionDueDate, ActionOrigin, ActionState, useIsWaiting } from './action-fields.tsx'
import { ActionFrame } from './action-frame.tsx'
import type { ActionRowProps } from './action-row.tsx'

/** A line that opens to a card with the action's details. */
export function DesktopAction(props: ActionRowProps) {
  const { action, onReference, inMeeting } = props
  const { actions } = meetings()
  // Kept by the row itself, so several rows can be open at once.
  const [isExpanded, setExpanded] = useState(false)
  const [isManaging, setManaging] = useState(false)
  // While this is true the remove button shows as removing and the manage button is disabled, so
  // nobody can cancel halfway.
  const isWaiting = useIsWaiting(action)
  // The content doubles as the title, and the labels of the buttons repeat it so that a screen
  // reader can tell one row's buttons from another's.
  const { content: title } = action

  // Doesn't wait for the removal to finish: the focus moves on at once. If the removal fails, the
  // row goes back to showing due date and assignee.
  function remove() {
    // Has to be gathered before the removal, while this row still has its place in the document.
    const neighbours = findOpeners()
    // The row is back when that fails, and a toast says why.
    actions.remove(action).catch(() => setManaging(false))
    // A frame later the list has had time to be drawn without the row, so the focus doesn't land
    // on something about to vanish.
    requestAnimationFrame(() => returnFocus(neighbours))
  }

  // A press on the title only ever opens the card. It is also where the text is edited, so a
  // second press there must not close it; that is left to the expander, which toggles.
  return (
    <ActionFrame {...props} className={`${isExpanded ? 'expanded' : ''} ${isManaging ? 'managing' : ''}`}>
      {/* biome-ignore lint/a11y/noStaticElementInteractions: the button inside has the keyboard. */}
      {/* biome-ignore lint/a11y/useKeyWithClickEvents: the same. */}
      <div
        className="line"
        onClick={({ target }) => target instanceof Element && target.closest('.title') && setExpanded(true)}
      >
        {/* Lies under the others: a press beside them lands on it. */}
        <button
          type="button"
          className="expander"
          aria-expanded={isExpanded}
          aria-label={t('{{v0}} {{v1}}', { v0: isExpanded ? t('Collapse') : t('Expand'), v1: title })}
          onClick={() => setExpanded(!isExpanded)}
        />
        <ActionState action={action} />
        <InlineText
          draftKey={actions.draftKey(action, 'content')}
          value={title}
          label={t('Action title: {{v0}}', { v0: title })}
          placeholder={t('Action title')}
          maxLength={240}
          className="title"
          save={(text, replaced) => actions.saveText(action, 'content', text, replaced)}
        />
        <ActionOrigin action={action} onReference={onReference} withoutMeeting={inMeeting} />
        {isManaging ? (
          <span className="removal">
            <RemoveButton isRemoving={isWaiting} onClick={remove} />
          </span>
        ) : (
          <>
            <ActionDueDate action={action} />
            <ActionAssignee action={action} />
          </>
        )}
        <ManageButton
          className="manage"
          title={t(isManaging ? 'Cancel removing {{v0}}' : 'Manage {{v0}}', { v0: title })}
          isManaging={isManaging}
          disabled={isWaiting}
          onClick={() => setManaging(!isManaging)}
        />
      </div>
      {isExpanded && <Details {...props} />}
    </ActionFrame>
  )
}

/**
 * Mounted only while the card is open, so the editor is created anew on each opening. An action
 * without a description starts with an empty text.
 */
function Details({ action, onSeek }: ActionRowProps) {
  const { actions } = meetings()
  // Compared with null below rather than tested for truth, because 0 is a valid start: an action
  // from the very first moment still gets its button. Without onSeek there is nowhere to go, and
  // the button is left out.
  const { source_start } = action
  return (
    <div className="more">
      <MeetingEditor
        draftKey={actions.draftKey(action, 'description')}
        value={action.description ?? ''}
        label={t('Action details')}
        placeholder={t('Add details…')}
        maxLength={4000}
        compact
        save={(text, replaced) => actions.saveText(action, 'description', text, replaced)}
      />
      {onSeek && source_start != null && (
        <button type="button" className="moment" onClick={() => onSeek(source_start)}>
          <Clock aria-hidden />
          {clockText(source_start)} {t('in transcript')}
        </button>
      )}
    </div>
  )
}
