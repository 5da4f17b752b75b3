/*
 * Holds the state of the people sheet and the actions that change it. The directory's people and
 * the person chosen at opening become sorted rows, and a selection stays local until `confirm`
 * hands it to the caller. Saving and undoing share one operation with its busy flag and error,
 * while a deletion runs beside it with its own state. Closing the sheet doesn't stop a running
 * request, so late failures are reported through the app.
 */
import { useState } from 'react'
import { messageOf } from '#common/message-of.ts'
import type { Person } from '#common/records/person.ts'
import { showFailureToast } from '#renderer/app/failure-toast.ts'
import { compareText } from '#renderer/data/compare-text.ts'
import { t } from '#renderer/data/texts.ts'
import { reducedMotion } from '#renderer/kit/reduced-motion.ts'
import { useIsShown } from '#renderer/kit/use-is-shown.ts'
import { useOperation } from '#renderer/kit/use-operation.ts'
import { meetings } from '../meetings.ts'
import { isEmailOrEmpty, type PersonFields } from './directory.ts'
import type { MobilePeopleSheetProps } from './mobile-people-sheet.tsx'
import { offeredPeople } from './offered-people.ts'
import { useDirectory } from './use-directory.ts'

/** What is typed about a person who is there already, or who will get this id. */
type Details = PersonFields & { id: string; person?: Person }

/**
 * Ignores case and accents, so "jose" equals "José", and compares digits as numbers, so "Guest 2"
 * comes before "Guest 10". Names that tie are ordered by id.
 */
const byName = new Intl.Collator(undefined, { sensitivity: 'base', numeric: true })

/** As long as a deleted row takes to fade */
const leavingTime = 250

/** What the phone's people sheet shows and does. */
export function usePeopleSheet({
  current: given,
  choice,
  allowUnassigned = false,
  excludedNames,
  onSelect,
  onRemove,
  onDeleteCurrent,
  onClose,
}: MobilePeopleSheetProps) {
  const [{ app, directory }] = useState(meetings)
  const { people, loading, error: loadError } = useDirectory()
  const isShown = useIsShown()
  // Whoever is chosen when the sheet opens stands first until it closes.
  const [current] = useState(given)
  const [selected, setSelected] = useState(current?.id)
  const [query, setQuery] = useState('')
  const [details, setDetails] = useState<Details>()
  const [created, setCreated] = useState<string>()
  /** The deletion under way. */
  const [leaving, setLeaving] = useState<string>()
  // Set before the removal is sent, and cleared when the removal fails or the undo succeeds.
  const [deleted, setDeleted] = useState<Person>()
  const [deletionError, setDeletionError] = useState('')
  const operation = useOperation()

  // The chosen person may be absent from the directory and is then added by hand, except right
  // after being deleted here, or the row would come straight back.
  const isAdded = current && current.id !== deleted?.id && !people.some(({ id }) => id === current.id)
  const candidates = isAdded ? [current, ...people] : people
  const isCurrent = ({ id }: Person) => id === current?.id
  // The person chosen at opening counts 1 and the others 0, so the difference puts that row first
  // before names are compared.
  const rows = offeredPeople(candidates, { query, excludedNames, kept: [current?.id, created] }).toSorted(
    (one, other) =>
      Number(isCurrent(other)) - Number(isCurrent(one)) ||
      byName.compare(one.name, other.name) ||
      compareText(one.id, other.id),
  )

  // Runs on opening and, with undefined, on closing; either way old errors and the mark of a new
  // person go.
  function showDetails(next: Details | undefined) {
    operation.clearError()
    setDeletionError('')
    setCreated(undefined)
    setDetails(next)
  }

  /** Applies the choice. The sheet is gone by the time it fails. */
  async function confirm() {
    // The count in `choice` goes up before anything is awaited, so a deletion still running learns
    // at once that its choice is outdated.
    const person = candidates.find(({ id }) => id === selected)
    choice.made()
    onClose()
    try {
      // Without a person found, `onRemove` is preferred; lacking that, `onSelect` receives
      // undefined.
      await (!person && onRemove ? onRemove() : onSelect(person))
    } catch (error) {
      app.showError(t('Could not select person. {{v0}}', { v0: messageOf(error) }))
    }
  }

  function save({ id, person, name, email }: Details) {
    // Also serves as the toast's retry, so a new person is sent again under the same id.
    const send = () =>
      person ? directory.change(person, { name, email }) : directory.create(id, { name, email })
    void operation.run(async () => {
      try {
        await send()
      } catch (error) {
        if (isShown.current) throw error
        return showFailureToast(app, error, { id, text: name, retry: send })
      }
      setDetails(undefined)
      if (person) return
      // A leftover search could hide the new person, so it is emptied before the row is selected
      // and marked.
      setQuery('')
      setSelected(id)
      setCreated(id)
    })
  }

  async function deletePerson(person: Person) {
    const wasSelected = selected === person.id
    // Taken before the first await. If the count is 3 now and a confirmed choice makes it 4, the
    // meeting's choice is left alone below.
    const isStillChosen = choice.watch()
    showDetails(undefined)
    setLeaving(person.id)
    if (wasSelected) setSelected(undefined)
    if (isCurrent(person)) {
      setQuery('')
      if (!allowUnassigned) onClose()
    }
    // The first handler given wins; the last resort is choosing nobody.
    const drop = onDeleteCurrent ?? onRemove ?? (() => onSelect(undefined))
    if (!reducedMotion.matches) await new Promise((resolve) => setTimeout(resolve, leavingTime))
    setDeleted(person)
    try {
      await directory.remove(person, async () => {
        if (isCurrent(person) && isStillChosen()) await drop()
      })
    } catch (error) {
      const v0 = messageOf(error)
      setDeleted(undefined)
      setDeletionError(t('Could not delete person. {{v0}}', { v0 }))
      // Selects the person again only if nothing else was picked during the wait.
      if (wasSelected) setSelected((now) => now ?? person.id)
      app.showError(t('Could not delete person. It has been restored. {{v0}}', { v0 }))
    } finally {
      setLeaving(undefined)
    }
  }

  function undoDeletion(person: Person) {
    setDeletionError('')
    void operation.run(async () => {
      // The undo offer is withdrawn after the restore succeeds, so a failure leaves it in place.
      await directory.restore(person)
      setDeleted(undefined)
    })
  }

  // Typed blanks at the ends don't count: " Ann " against "Ann" is no change. A new person is
  // compared with empty fields.
  const isChanged =
    !!details &&
    (details.name.trim() !== (details.person?.name ?? '') ||
      details.email.trim() !== (details.person?.email ?? ''))

  return {
    rows,
    loading,
    loadError,
    reload: directory.reload,
    current,
    selected,
    select: setSelected,
    canConfirm: !operation.busy && selected !== current?.id,
    confirm,
    query,
    search: setQuery,
    details,
    showDetails,
    changeDetails: setDetails,
    isChanged,
    canSave: !operation.busy && isChanged && !!details.name.trim() && isEmailOrEmpty(details.email),
    save,
    created,
    leaving,
    deletePerson,
    deleted,
    undoDeletion,
    busy: operation.busy,
    error: deletionError || operation.error,
  }
}

export type PeopleSheet = ReturnType<typeof usePeopleSheet>
