/*
 * Turns the state of the people sheet into a flat list of keyed rows: a choice of nobody, the
 * people found, and notes about an empty result, a deletion that can be undone or a failure. The
 * rows keep no state: they read what `sheet` holds and call back into it, and the next render
 * builds them anew. A person's row and the nobody row share one radio button layout, so exactly
 * one kind of markup carries the selection.
 */
import { Check, Pencil, UserRoundMinus } from 'lucide-react'
import type { ReactNode } from 'react'
import type { Person } from '#common/records/person.ts'
import { t } from '#renderer/data/texts.ts'
import { Failure } from '#renderer/kit/failure.tsx'
import { IconButton } from '#renderer/kit/icon-button.tsx'
import { PersonAvatar } from '#renderer/kit/person-avatar.tsx'
import { isStored } from './directory.ts'
import { Nobody } from './nobody.tsx'
import type { PeopleSheet } from './use-people-sheet.ts'
import type { ListRow } from './virtual-people-list.tsx'

/**
 * Either flag brings up the nobody row. When both are set `canRemove` wins, and the row speaks of
 * removing and not of "Unassigned".
 */
type Offers = { allowUnassigned?: boolean; canRemove: boolean }

/** All that the sheet's list holds, from nobody to what went wrong. */
export function sheetRows(sheet: PeopleSheet, { allowUnassigned, canRemove }: Offers) {
  // `error` comes from saving, undoing or deleting, `loadError` from reading the directory. With
  // both set the first is shown, and no retry label is passed, because reloading the list would
  // not repeat the failed action.
  const { rows, query, current, deleted, busy, error, loadError } = sheet
  // An entry whose condition fails stays in the array as `false`. The nobody row needs an empty
  // search: a query of two blanks trims to nothing and keeps it, while "an" hides it.
  const list: (ListRow | false)[] = [
    (allowUnassigned || canRemove) &&
      !query.trim() && {
        key: 'nobody',
        content: (
          <PersonChoice
            label={canRemove ? t('Remove {{v0}} from meeting', { v0: current?.name ?? '' }) : t('Unassigned')}
            checked={!sheet.selected}
            disabled={busy}
            onChoose={() => sheet.select(undefined)}
          >
            {canRemove ? (
              <span className="person-avatar plus">
                <UserRoundMinus aria-hidden />
              </span>
            ) : (
              <Nobody />
            )}
          </PersonChoice>
        ),
      },
    ...rows.map((person) => ({ key: person.id, content: <PersonRow person={person} sheet={sheet} /> })),
    !rows.length && { key: 'none', content: <p className="people-none">{t('No people found')}</p> },
    !!deleted && {
      key: 'undo',
      content: (
        <button
          type="button"
          className="button link people-undo"
          disabled={busy || !!sheet.leaving}
          onClick={() => sheet.undoDeletion(deleted)}
        >
          {t('Person deleted · Undo')}
        </button>
      ),
    },
    !!(error || loadError) && {
      key: 'error',
      content: (
        <Failure
          className="people-error"
          retry={error ? undefined : t('Retry')}
          onRetry={() => void sheet.reload()}
        >
          {error || loadError}
        </Failure>
      ),
    },
  ]
  return list.filter((row) => row !== false)
}

function PersonRow({ person, sheet }: { person: Person; sheet: PeopleSheet }) {
  const { id, email, is_self: isSelf, meeting_title } = person
  // Only the label falls back to this text. The editor gets `person.name` itself, so a nameless
  // person starts with an empty field.
  const name = person.name || t('New person')
  const isLeaving = sheet.leaving === id
  // A deletion doesn't set `busy`, so the row being deleted needs its own lock; the others stay
  // usable meanwhile.
  const disabled = sheet.busy || isLeaving
  return (
    <PersonChoice
      label={name}
      isSelf={isSelf}
      detail={email || meeting_title || t('No email')}
      checked={sheet.selected === id}
      disabled={disabled}
      isLeaving={isLeaving}
      onChoose={() => sheet.select(id)}
      after={
        isStored(person) && (
          <IconButton
            title={t('Edit {{v0}}', { v0: name })}
            disabled={disabled}
            onClick={() => sheet.showDetails({ id, person, name: person.name, email: email ?? '' })}
          >
            <Pencil aria-hidden />
          </IconButton>
        )
      }
    >
      <PersonAvatar person={person} name={person.name || '?'} />
    </PersonChoice>
  )
}

type PersonChoiceProps = {
  label: string
  isSelf?: boolean
  detail?: string
  checked: boolean
  disabled: boolean
  isLeaving?: boolean
  onChoose: () => void
  /** What can be done with them besides. */
  after?: ReactNode
  /** Their face. */
  children: ReactNode
}

/**
 * `after` stands outside the label, or pressing the pencil would also choose the person.
 * `data-leaving` becomes undefined instead of false, because React would write "false" into the
 * page and the attribute would still be there.
 */
function PersonChoice(props: PersonChoiceProps) {
  const { label, isSelf, detail, checked, disabled, isLeaving, onChoose, after, children } = props
  return (
    <div className="person-choice" data-leaving={isLeaving || undefined}>
      <label>
        <input
          type="radio"
          name="person"
          aria-label={label}
          checked={checked}
          disabled={disabled}
          onChange={onChoose}
        />
        {children}
        <span className="text">
          <span className="name">
            {label}
            {isSelf && <span className="me"> {t('(Me)')}</span>}
          </span>
          {detail && <span className="email">{detail}</span>}
        </span>
        <Check className="chosen" aria-hidden />
      </label>
      {after}
    </div>
  )
}
