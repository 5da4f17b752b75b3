import type { Person } from '#common/records/person.ts'
import { t } from '#renderer/data/texts.ts'
import { FormSheet } from '#renderer/kit/form-sheet.tsx'

/** Somebody known by name alone. */
export type NamedPerson = Pick<Person, 'id' | 'name'>

type MobilePeopleSheetProps = {
  title?: string
  /** Names a back arrow in place of the cross. */
  backLabel?: string
  /** Who is chosen so far. */
  current?: Person | NamedPerson
  /** Nobody can be chosen too. */
  allowUnassigned?: boolean
  onSelect: (person: Person | undefined) => Promise<unknown>
  /** Takes the current person out of the meeting. */
  onRemove?: () => Promise<unknown>
  /** What follows when the current person is deleted from the directory. */
  onDeleteCurrent?: () => Promise<unknown>
  onClose: () => void
  /** Whom not to offer. */
  excludedNames?: readonly string[]
}

/** The phone's people to choose from, where they can be corrected too. */
export function MobilePeopleSheet({
  title = t('Select person'),
  backLabel,
  onClose,
}: MobilePeopleSheetProps) {
  return (
    <FormSheet
      title={title}
      className="people-sheet"
      backLabel={backLabel}
      confirmLabel={t('Select')}
      onClose={onClose}
      onConfirm={onClose}
      disabled
    >
      {null}
    </FormSheet>
  )
}
