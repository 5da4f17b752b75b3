/*
 * Shows the button that leads to the account's deletion and the dialog that asks once more. Both
 * read the same deletion store, so their wording turns from deleting to retrying once a deletion
 * has started. The outer button only opens the dialog; `deletion.start` is called from the
 * dialog's own button.
 */
import { LoaderCircle } from 'lucide-react'
import { useState } from 'react'
import { useStore } from 'zustand'
import { t } from '#renderer/data/texts.ts'
import { QuestionDialog } from '#renderer/kit/question-dialog.tsx'
import { ACCOUNT_DELETION_WARNING, type AccountDeletion } from './account-deletion.ts'

/** Where the account's deletion begins, after one more question. */
export function DeleteAccount({ deletion }: { deletion: AccountDeletion }) {
  // Belongs to this button alone and is lost when it unmounts, while `hasStarted` lives in the
  // store that was passed in.
  const [isAsked, setAsked] = useState(false)
  const hasStarted = useStore(deletion.store, (state) => state.hasStarted)
  return (
    <>
      <button type="button" className="button destructive delete-account" onClick={() => setAsked(true)}>
        {hasStarted ? t('Retry account deletion') : t('Delete account')}
      </button>
      {isAsked && <DeleteAccountDialog deletion={deletion} onClose={() => setAsked(false)} />}
    </>
  )
}

export function DeleteAccountDialog({
  deletion,
  onClose,
}: {
  deletion: AccountDeletion
  /**
   * Called once `deletion.leave()` has resolved, so the dialog stays up until then.
   */
  onClose: () => void
}) {
  // Read without a selector, so the dialog renders again on each change of the store. `error` is a
  // text key that still has to go through `t`.
  const { hasStarted, isRunning, error } = useStore(deletion.store)
  return (
    <QuestionDialog
      title={hasStarted ? t('Finish deleting your account?') : t('Delete your account?')}
      text={t(ACCOUNT_DELETION_WARNING)}
      error={error && t(error)}
      isFinal
      cancel={hasStarted ? t('Close') : undefined}
      isBusy={isRunning}
      onClose={() => void deletion.leave().then(onClose)}
    >
      <button
        type="button"
        className="button danger"
        disabled={isRunning}
        aria-busy={isRunning}
        onClick={() => void deletion.start()}
      >
        {isRunning && <LoaderCircle aria-hidden />}
        {isRunning ? t('Deleting…') : hasStarted ? t('Retry deletion') : t('Delete account')}
      </button>
    </QuestionDialog>
  )
}
