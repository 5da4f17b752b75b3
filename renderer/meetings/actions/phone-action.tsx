/*
 * Shows one action as a row on the phone, wrapped in a frame and in the swipe that refers to it or
 * deletes it. The title is edited in place and saved through `saveTitle`, while the details stand
 * as a preview and are edited in a sheet. What the sheet confirms goes into a draft that the row
 * holds, not the sheet, so that a failed save can still be shown and retried after the sheet has
 * closed.
 */
import { useState } from 'react'
import { plainTextPreview } from '#common/message-text/plain-text-preview.ts'
import { t } from '#renderer/data/texts.ts'
import { MeetingEditor } from '#renderer/kit/editors/meeting-editor.tsx'
import { SaveState } from '#renderer/kit/editors/save-state.tsx'
import { useInlineDraft } from '#renderer/kit/editors/use-inline-draft.ts'
import { SwipeReference } from '#renderer/kit/phone/swipe-reference.tsx'
import { meetings } from '../meetings.ts'
import {
  ActionAssignee,
  ActionDueDate,
  ActionOrigin,
  ActionState,
  referenceTo,
  useIsWaiting,
} from './action-fields.tsx'
import { ActionFrame } from './action-frame.tsx'
import type { ActionRowProps } from './action-row.tsx'
import { MobileActionTextSheet } from './mobile-action-text-sheet.tsx'
import './phone-action.css'

/** What to do, a word about it, and one line with where from, when and who. */
export function PhoneAction(props: ActionRowProps) {
  const { action, isReferenced, onReference, inMeeting } = props
  const { actions } = meetings()
  const isWaiting = useIsWaiting(action)
  const { content: title } = action

  // Gets the text that the edit began with as `replaced` and hands it on, so that `saveText` knows
  // what the new title is meant to replace.
  async function saveTitle(text: string, replaced: string) {
    // Throwing rejects the save, which leaves the stored title as it was. Only the check trims: "
    // " is refused, but " Call " is passed on with its spaces.
    if (!text.trim()) throw new Error(t('Enter an action title.'))
    return actions.saveText(action, 'content', text, replaced)
  }

  return (
    <ActionFrame {...props}>
      <SwipeReference
        referenced={isReferenced}
        disabled={!onReference}
        onReference={() => onReference?.(referenceTo(action))}
        onDelete={async () => {
          // A waiting action stays: the handler then resolves without having removed anything.
          if (!isWaiting) await actions.remove(action)
        }}
        deleteLabel={t('Delete action')}
        deleted={title}
        menuLabel={t('Action options')}
      >
        {/* biome-ignore lint/a11y/useSemanticElements: a field set would draw a box. */}
        <div className="line" role="group" aria-label={title}>
          <ActionState action={action} />
          <div className="title">
            <MeetingEditor
              draftKey={actions.draftKey(action, 'content')}
              value={title}
              label={t('Action title: {{v0}}', { v0: title })}
              maxLength={240}
              toolbar="none"
              plainText
              compact
              dismissOnOutsideTap
              save={saveTitle}
            />
          </div>
          <Details {...props} />
          <ActionOrigin action={action} onReference={onReference} withoutMeeting={inMeeting} />
          <ActionDueDate action={action} />
          <ActionAssignee action={action} showName />
        </div>
      </SwipeReference>
    </ActionFrame>
  )
}

/** A line of the details, which open in a sheet. What couldn't be saved stays here. */
function Details({ action }: ActionRowProps) {
  const { actions } = meetings()
  const [isOpen, setOpen] = useState(false)
  const value = action.description ?? ''
  // What the sheet replaces is what it was opened with, whatever others write meanwhile.
  const [shownValue, setShownValue] = useState(value)
  // Setting state while rendering makes React render again at once, before the children see the
  // old value; the comparison ends that after one round. If the sheet opens on "A" and somebody
  // saves "B" meanwhile, `shownValue` stays "A" until the sheet is closed, and then becomes "B".
  if (!isOpen && shownValue !== value) setShownValue(value)
  const draft = useInlineDraft(actions.draftKey(action, 'description'), shownValue, (text, replaced) =>
    actions.saveText(action, 'description', text, replaced),
  )
  // Made from the draft rather than from the action, so the line also shows words that aren't
  // saved yet. An empty preview brings the placeholder and the `unset` class.
  const preview = plainTextPreview(draft.text)
  /** What was typed when the sheet was left by a slip of the finger, for when it is opened again. */
  const [aside, setAside] = useState<string>()

  // Serves both ways out. The sheet passes what stood in it, which is kept only if it differs from
  // the draft: leaving "abc" over a draft of "ab" opens with "abc" next time, marked as not saved.
  // Without an argument nothing is put aside.
  function close(left?: string) {
    setOpen(false)
    setAside(left === draft.text ? undefined : left)
  }

  // Closing without a text clears what was put aside, which would otherwise take precedence over
  // the confirmed text at the next opening. The draft must have the new text before `retry` is
  // called. Nobody waits for the result here; an error appears below the line through
  // `draft.error`.
  function confirm(text: string) {
    close()
    draft.change(text)
    void draft.retry()
  }

  // The visible line is hidden from screen readers, since the button that covers it carries the
  // label and the preview.
  return (
    <>
      <div className={preview ? 'details' : 'details unset'}>
        <span aria-hidden>{preview || t('Add details…')}</span>
        <button
          type="button"
          className="cover"
          aria-label={t('Edit action details')}
          aria-description={preview}
          onClick={() => setOpen(true)}
        />
      </div>
      {draft.error && <SaveState draft={draft} />}
      {isOpen && (
        <MobileActionTextSheet
          text={aside ?? draft.text}
          isSaved={aside === undefined && !draft.dirty}
          onConfirm={confirm}
          onClose={close}
          onLeave={close}
          onInterrupted={draft.change}
        />
      )}
    </>
  )
}
