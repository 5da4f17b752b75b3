import { useRef } from 'react'
import { createPortal } from 'react-dom'
import type { Person } from '#common/records/person.ts'
import { t, useLocale } from '#renderer/data/texts.ts'
import { Dialog } from '#renderer/kit/dialog.tsx'
import { LoadingSpinner } from '#renderer/kit/loading-spinner.tsx'
import { MobileSheetHeader } from '#renderer/kit/phone/mobile-sheet-header.tsx'
import { PhoneBack } from '#renderer/kit/phone/phone-back.tsx'
import { useRoomAboveToasts } from '#renderer/kit/toaster.tsx'
import { PeopleSearchBar } from './people-search-bar.tsx'
import { PersonDetails } from './person-details.tsx'
import { sheetRows } from './sheet-rows.tsx'
import type { Choice } from './use-choice.ts'
import { usePeopleSheet } from './use-people-sheet.ts'
import { type ListPlace, VirtualPeopleList } from './virtual-people-list.tsx'
import './people-sheet.css'

export type MobilePeopleSheetProps = {
  title?: string
  /** Names a back arrow in place of the cross. */
  backLabel?: string
  /** Who is chosen so far, whether the directory has them or not. */
  current?: Person
  /** Of the control that opened the sheet. */
  choice: Choice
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

/**
 * The phone's people to choose from, where they can be corrected too. It belongs in the page's body: inside a list or a
 * meeting, the phone's dock would lie over it.
 */
export function MobilePeopleSheet(props: MobilePeopleSheetProps) {
  return createPortal(<Sheet {...props} />, document.body)
}

function Sheet(props: MobilePeopleSheetProps) {
  useLocale()
  useRoomAboveToasts(100)
  const { title = t('Select person'), backLabel, allowUnassigned, onRemove, onClose } = props
  const sheet = usePeopleSheet(props)
  const { details, busy, query } = sheet
  const place = useRef<ListPlace>({ scrollTop: 0, measurements: [] })
  const leaveDetails = () => !busy && sheet.showDetails(undefined)
  const close = () => {
    // Only what nobody has typed in closes by itself.
    if (!busy && !sheet.isChanged) onClose()
  }

  if (details) {
    const name = details.person ? t('Edit person') : t('New person')
    return (
      <Dialog
        title={name}
        className="people-sheet"
        showClose={false}
        focusInput={false}
        onClose={close}
        onSwipeClose={leaveDetails}
      >
        <PhoneBack leave={leaveDetails} />
        <MobileSheetHeader
          title={name}
          backLabel={t('Back to people')}
          onClose={leaveDetails}
          closeDisabled={busy}
          confirmLabel={busy ? t('Saving…') : t('Save')}
          onConfirm={() => sheet.save(details)}
          disabled={!sheet.canSave}
        />
        <PersonDetails
          person={details.person}
          fields={details}
          busy={busy}
          error={sheet.error}
          isDeleting={!!sheet.leaving}
          onChange={(fields) => sheet.changeDetails({ ...details, ...fields })}
          onSave={() => sheet.canSave && sheet.save(details)}
          onDelete={sheet.deletePerson}
        />
      </Dialog>
    )
  }

  return (
    <Dialog title={title} className="people-sheet" showClose={false} focusInput={false} onClose={close}>
      <MobileSheetHeader
        title={title}
        backLabel={backLabel}
        onClose={close}
        closeDisabled={busy}
        confirmLabel={t('Select')}
        onConfirm={sheet.confirm}
        disabled={!sheet.canConfirm}
      />
      {sheet.loading ? (
        <span className="people-loading">
          <LoadingSpinner label={t('Loading people')} size={20} />
        </span>
      ) : (
        <VirtualPeopleList
          className="people"
          role="radiogroup"
          aria-label={title}
          rows={sheetRows(sheet, { allowUnassigned, canRemove: !!onRemove })}
          place={place}
          resetKey={query}
          revealKey={sheet.created}
          onMouseDown={(event) => {
            // Choosing someone found leaves the phone's keyboard where it is.
            if (document.activeElement?.matches('input[type="search"]')) event.preventDefault()
          }}
        />
      )}
      <PeopleSearchBar
        query={query}
        disabled={busy}
        onSearch={sheet.search}
        onNewPerson={() => sheet.showDetails({ id: crypto.randomUUID(), name: '', email: '' })}
      />
    </Dialog>
  )
}
