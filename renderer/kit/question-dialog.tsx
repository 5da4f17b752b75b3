import * as AlertDialog from '@radix-ui/react-alert-dialog'
import { type ReactNode, useState } from 'react'
import { t } from '#renderer/data/texts.ts'
import { BrowserBack } from './browser-back.tsx'
import { ErrorLine } from './error-line.tsx'
import { findOpeners, returnFocus } from './return-focus.ts'
import './dialog.css'
import './question-dialog.css'

type QuestionDialogProps = {
  title: string
  /** What it leads to. */
  text: ReactNode
  error?: string
  /** It can't be undone. */
  isFinal?: boolean
  /** The way out, unless it is "Cancel". */
  cancel?: string
  /** It is happening: there is no way out. */
  isBusy?: boolean
  /** The user leaves it, or it has happened. */
  onClose: () => void
  /** The button that lets it happen. */
  children: ReactNode
}

/** Asks before something happens that the user may not want. */
export function QuestionDialog({
  title,
  text,
  error,
  isFinal = false,
  cancel = t('Cancel'),
  isBusy = false,
  onClose,
  children,
}: QuestionDialogProps) {
  const [openers] = useState(findOpeners)
  return (
    <AlertDialog.Root open onOpenChange={(open) => !open && !isBusy && onClose()}>
      <BrowserBack leave={() => !isBusy && onClose()} />
      <AlertDialog.Portal>
        <AlertDialog.Overlay className="overlay" />
        <AlertDialog.Content
          className={isFinal ? 'question-dialog final' : 'question-dialog'}
          onCloseAutoFocus={(event) => {
            event.preventDefault()
            returnFocus(openers)
          }}
        >
          <AlertDialog.Title>{title}</AlertDialog.Title>
          <AlertDialog.Description>{text}</AlertDialog.Description>
          <ErrorLine>{error}</ErrorLine>
          <div className="modal-actions">
            <AlertDialog.Cancel className="button" disabled={isBusy}>
              {cancel}
            </AlertDialog.Cancel>
            {children}
          </div>
        </AlertDialog.Content>
      </AlertDialog.Portal>
    </AlertDialog.Root>
  )
}
