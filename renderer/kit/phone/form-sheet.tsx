import type { ComponentProps, ReactNode } from 'react'
import { Dialog } from '../dialog.tsx'
import { MobileSheetHeader } from './mobile-sheet-header.tsx'

type FormSheetProps = ComponentProps<typeof MobileSheetHeader> & {
  title: string
  className: string
  /** Begins in the first field; otherwise a phone's keyboard waits until one is touched. */
  focusInput?: boolean
  /** Every other way out than the header's: Back, a drag, a press beside the sheet. */
  onLeave?: () => void
  children: ReactNode
}

/** The phone's place for a form: the way out on the left, the last step on the right. */
export function FormSheet({ className, focusInput = false, onLeave, children, ...header }: FormSheetProps) {
  const { title, onClose } = header
  return (
    <Dialog
      title={title}
      className={className}
      showClose={false}
      focusInput={focusInput}
      onClose={onLeave ?? onClose}
    >
      <MobileSheetHeader {...header} />
      {children}
    </Dialog>
  )
}
