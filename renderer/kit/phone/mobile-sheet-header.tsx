import { Check, ChevronLeft, X } from 'lucide-react'
import { t, useLocale } from '#renderer/data/texts.ts'
import { IconButton } from '../icon-button.tsx'
import './mobile-sheet-header.css'

type MobileSheetHeaderProps = {
  title?: string
  /** Names a back button in place of the cross. */
  backLabel?: string
  onClose: () => void
  closeDisabled?: boolean
  confirmLabel: string
  onConfirm: () => void
  disabled?: boolean
}

/** What a phone sheet begins with: leave on the left, confirm on the right. */
export function MobileSheetHeader({
  title,
  backLabel,
  onClose,
  closeDisabled,
  confirmLabel,
  onConfirm,
  disabled,
}: MobileSheetHeaderProps) {
  useLocale()
  const Leave = backLabel ? ChevronLeft : X
  return (
    <div className="mobile-sheet-header">
      <IconButton title={backLabel ?? t('Close')} onClick={onClose} disabled={closeDisabled}>
        <Leave size={28} aria-hidden />
      </IconButton>
      {title ? <h2>{title}</h2> : <span />}
      <IconButton className="confirm" title={confirmLabel} onClick={onConfirm} disabled={disabled}>
        <Check size={24} aria-hidden />
      </IconButton>
    </div>
  )
}
