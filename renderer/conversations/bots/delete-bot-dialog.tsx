/*
 * Words the question and wires the red button to the caller, while the question dialog supplies
 * the frame and the way out.
 */
import * as AlertDialog from '@radix-ui/react-alert-dialog'
import { t, useLocale } from '#renderer/data/texts.ts'
import { QuestionDialog } from '#renderer/kit/question-dialog.tsx'

type DeleteBotDialogProps = {
  name: string
  /**
   * Called straight from the click and not awaited, so the dialog neither waits for the deletion
   * nor shows its failure.
   */
  onConfirm: () => void
  /** Follows `onConfirm` too. */
  onClose: () => void
}

/** Asks before a bot is deleted; the caller deletes it. */
export function DeleteBotDialog({ name, onConfirm, onClose }: DeleteBotDialogProps) {
  useLocale()
  return (
    <QuestionDialog
      title={t('Delete {{v0}}?', { v0: name })}
      text={t('This permanently deletes this bot and its conversations. This can’t be undone.')}
      isFinal
      onClose={onClose}
    >
      <AlertDialog.Action className="button danger" onClick={onConfirm}>
        {t('Delete')}
      </AlertDialog.Action>
    </QuestionDialog>
  )
}
