/*
 * Draws one row of a people list: a button under the whole row chooses the person, and for
 * somebody stored in the directory the words above it are fields. Typed corrections go into a
 * draft, which is flushed when the focus leaves the row and finished before the person is chosen,
 * so that the choice carries the corrected name. Whoever isn't stored gets the same row with fixed
 * text.
 */
import { Check, X } from 'lucide-react'
import { type FocusEvent, type KeyboardEvent, useEffect, useRef, useState } from 'react'
import type { Person } from '#common/records/person.ts'
import { t } from '#renderer/data/texts.ts'
import { Failure } from '#renderer/kit/failure.tsx'
import { IconButton } from '#renderer/kit/icon-button.tsx'
import { PersonAvatar } from '#renderer/kit/person-avatar.tsx'
import { meetings } from '../meetings.ts'
import { isStored } from './directory.ts'
import { FittedInput } from './fitted-input.tsx'
import { usePersonDraft } from './use-person-draft.ts'

type PersonOptionProps = {
  person: Person
  selected?: boolean
  disabled?: boolean
  /** Has just been added and gets the focus, to be chosen next. */
  isNew?: boolean
  /**
   * For an editable row this gets the person as the draft has saved them, not the one from the
   * props.
   */
  onChoose: (person: Person) => void
  onRemove: () => void
}

/**
 * Pressing the mouse would move the focus to the button. Preventing that leaves it where it was,
 * and the click still follows.
 */
export const keepFocus = (event: { preventDefault: () => void }) => event.preventDefault()

/** Someone to choose and, if the directory has them, to correct. */
export function PersonOption(props: PersonOptionProps) {
  // Once somebody given becomes stored, the other component takes over and the row starts afresh.
  return isStored(props.person) ? <EditablePerson {...props} /> : <KnownPerson {...props} />
}

function KnownPerson({ person, selected = false, disabled, onChoose }: PersonOptionProps) {
  const { name, email, is_self: isSelf, meeting_title } = person
  return (
    <div className="option tall person-option">
      <button
        type="button"
        className="cover"
        aria-label={t('Select {{v0}}', { v0: name })}
        aria-pressed={selected}
        disabled={disabled}
        onClick={() => onChoose(person)}
      />
      <PersonAvatar person={person} name={name} />
      <span className="text">
        {isSelf ? (
          // The account's name has a place of its own.
          <button
            type="button"
            className="name"
            onClick={() => window.dispatchEvent(new Event('edit-account-name'))}
          >
            {name}
            <Me />
          </button>
        ) : (
          <span className="name">{name}</span>
        )}
        <span className="email">{email || meeting_title || t('No email')}</span>
      </span>
      {selected && <Check className="chosen" aria-hidden />}
    </div>
  )
}

/**
 * The button lies under the whole row, the fields above it: a press beside the words chooses, one on them edits, and
 * the keyboard comes to one after the other.
 */
function EditablePerson({
  person,
  selected = false,
  disabled,
  isNew,
  onChoose,
  onRemove,
}: PersonOptionProps) {
  const { email, is_self: isSelf, meeting_title } = person
  const cover = useRef<HTMLButtonElement>(null)
  /** The person as the focus found them: a face doesn't change with every letter. */
  const [edited, setEdited] = useState<Person>()
  // The second argument tells the draft whether the focus is in the row just now.
  const draft = usePersonDraft(person, edited !== undefined)
  const { fields } = draft

  useEffect(() => {
    // The button and not the name gets the focus, so that Enter chooses the new person at once.
    if (isNew) cover.current?.focus()
  }, [isNew])

  // React's blur bubbles, so this runs for moves within the row as well. The first check catches
  // those. The second catches a change of window, where relatedTarget is null but the field is
  // still the document's active element.
  function leave({ currentTarget, relatedTarget }: FocusEvent) {
    // Somebody who looks at another window hasn't left the field.
    if (currentTarget.contains(relatedTarget) || currentTarget.contains(document.activeElement)) return
    // From here on the face follows the person as they are now.
    setEdited(undefined)
    void draft.flush()
  }

  async function choose() {
    // Saving comes before choosing. If it yields nobody, nothing is chosen, and the row stays with
    // the draft's error beneath it.
    const saved = await draft.finish()
    if (saved) onChoose(saved)
  }

  function onFieldKey(event: KeyboardEvent) {
    if (event.nativeEvent.isComposing || !['Enter', 'Escape'].includes(event.key)) return
    event.preventDefault()
    event.stopPropagation()
    // The focus goes to the row's own button, so leave() doesn't count it as leaving and the draft
    // is finished here instead. The next Enter then chooses, and the next Escape reaches the
    // popover.
    cover.current?.focus()
    void draft.finish()
  }

  function remove() {
    // Has to come before onRemove: that moves the focus to the search, which can make this row
    // flush its draft, and a person about to be deleted would be corrected first.
    draft.reset()
    onRemove()
    void meetings().directory.removeWithUndo(person)
  }

  // Shared by both fields, so Enter and Escape end the editing of either in the same way.
  const field = { spellCheck: false, disabled, onKeyDown: onFieldKey }
  return (
    <>
      {/* biome-ignore lint/a11y/noStaticElementInteractions: it only notices where the focus goes. */}
      <div className="option tall person-option" onFocus={() => setEdited(edited ?? person)} onBlur={leave}>
        <button
          ref={cover}
          type="button"
          className="cover"
          aria-label={t('Select {{v0}}', { v0: fields.name })}
          aria-pressed={selected}
          disabled={disabled}
          onClick={choose}
        />
        <PersonAvatar person={edited ?? person} name={fields.name} />
        <span className="text">
          <span className="name">
            <FittedInput
              {...field}
              aria-label={t('Person name')}
              value={fields.name}
              maxLength={isSelf ? 100 : 200}
              onChange={({ currentTarget }) => draft.change({ name: currentTarget.value })}
            />
            {isSelf && <Me />}
          </span>
          {isSelf ? (
            <span className="email">{email}</span>
          ) : (
            <FittedInput
              {...field}
              type="email"
              className="email"
              aria-label={t('Person email')}
              placeholder={meeting_title || t('No email')}
              value={fields.email}
              maxLength={320}
              onChange={({ currentTarget }) => draft.change({ email: currentTarget.value })}
              onBlur={() => void draft.retry()}
            />
          )}
        </span>
        {selected && <Check className="chosen" aria-hidden />}
        {!selected && !isSelf && (
          <IconButton
            className="small remove"
            title={t('Delete {{v0}}', { v0: person.name })}
            disabled={disabled || draft.saving}
            onMouseDown={keepFocus}
            onClick={remove}
          >
            <X aria-hidden />
          </IconButton>
        )}
      </div>
      {draft.error && <Failure className="people-error below-name">{draft.error}</Failure>}
    </>
  )
}

function Me() {
  return <span className="me"> {t('(Me)')}</span>
}
