/*
 * Lays out the title, due date, assignee and details of an action that isn't made yet. It holds no
 * state of its own: each edit leaves as a partial through `form.change` and comes back in `form`
 * at the next render. On the desktop the title is a single-line input whose Enter submits, with a
 * cancel button beside it; on the phone it is a textarea, as the sheet around it confirms and
 * closes. While busy, all but the details are disabled; `useNewAction` sends those again if they
 * were changed during the request, so they can stay open. An error keeps the form and offers
 * `submit` again.
 */
import { Clock, X } from 'lucide-react'
import { t } from '#renderer/data/texts.ts'
import { dayText } from '#renderer/kit/dates.ts'
import { DatePickerButton } from '#renderer/kit/editors/date-picker-button.tsx'
import { MeetingEditor } from '#renderer/kit/editors/meeting-editor.tsx'
import { Failure } from '#renderer/kit/failure.tsx'
import { IconButton } from '#renderer/kit/icon-button.tsx'
import { LoadingSpinner } from '#renderer/kit/loading-spinner.tsx'
import { AssigneePicker } from '../people/assignee-picker.tsx'
import type { NewActionDraft } from './use-new-action.ts'

/** The fields of a new action, laid out like the row that it becomes. */
export function NewActionForm({ form, isPhone = false }: { form: NewActionDraft; isPhone?: boolean }) {
  // `person` is the one in effect, not the bare choice: it can be the proposed user while nobody
  // has been picked. That is why the picker below turns an undefined choice into null: null means
  // that nobody was chosen on purpose, whereas undefined would bring the proposal back.
  const { busy, error, due_date: due, person, change } = form
  // Both kinds of title field spread these, so that limit, label and locking can't drift apart.
  // The phone row's title editor has the same limit of 240.
  const title = {
    className: 'title',
    value: form.content,
    'aria-label': t('Action title'),
    placeholder: t('Action title'),
    maxLength: 240,
    disabled: busy,
  }
  return (
    <>
      <div className="line">
        {isPhone ? (
          <textarea
            rows={2}
            {...title}
            onChange={({ currentTarget }) => change({ content: currentTarget.value })}
          />
        ) : (
          <>
            <span className="state">
              <span className="checkbox" />
            </span>
            <input
              {...title}
              onChange={({ currentTarget }) => change({ content: currentTarget.value })}
              onKeyDown={({ key, nativeEvent }) => {
                // An Enter that ends an IME composition only accepts the composed text, so it must
                // not submit. Otherwise `submit` ignores a blank title by itself, and the key goes
                // on bubbling to the row around the form, which leads the focus to the button for
                // the next action.
                if (key === 'Enter' && !nativeEvent.isComposing) form.submit()
              }}
            />
          </>
        )}
        <span className={due ? 'due' : 'due unset'}>
          <DatePickerButton
            value={due}
            label={t('Action due date')}
            title={t('Due date')}
            disabled={busy}
            onChange={(day) => change({ due_date: day })}
          >
            {due ? (
              <>
                <Clock aria-hidden />
                {dayText(due)}
              </>
            ) : (
              <span className="placeholder">
                {t('Due on')}
                <Clock aria-hidden />
              </span>
            )}
          </DatePickerButton>
        </span>
        <AssigneePicker
          value={person?.id}
          name={person?.name}
          showName={isPhone}
          backLabel={t('Back to Add action')}
          disabled={busy}
          onChange={async (chosen) => change({ person: chosen ?? null })}
        />
        {!isPhone && (
          <IconButton
            className="small manage"
            title={t('Cancel new action')}
            disabled={busy}
            // Taking the focus from the form would submit it.
            onMouseDown={(event) => event.preventDefault()}
            onClick={form.close}
          >
            <X aria-hidden />
          </IconButton>
        )}
      </div>
      <div className="more">
        <MeetingEditor
          draftKey={`new-action:${form.id}:description`}
          value={form.description}
          label={t('Action details')}
          placeholder={t('Add a description…')}
          compact
          onChange={(description) => change({ description })}
          save={async () => {}}
        />
        {busy && (
          <p className="form-state" role="status">
            <LoadingSpinner size={14} />
            {t('Saving…')}
          </p>
        )}
        {error && (
          <Failure retry={t('Retry')} onRetry={form.submit}>
            {error}
          </Failure>
        )}
      </div>
    </>
  )
}
