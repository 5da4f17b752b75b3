import * as AlertDialog from '@radix-ui/react-alert-dialog'
import { t, useLocale } from '#renderer/data/texts.ts'
import './delete-bot-dialog.css'

type DeleteBotDialogProps = {
  name: string
  onConfirm: () => void
  /** Follows `onConfirm` too. */
  onClose: () => void
}

/** Asks before a bot is deleted; the caller deletes it. */
export function DeleteBotDialog({ name, onConfirm, onClose }: DeleteBotDialogProps) {
  useLocale()
  return (
    <AlertDialog.Root open onOpenChange={(open) => !open && onClose()}>
      <AlertDialog.Portal>
        <AlertDialog.Overlay className="overlay" />
        <AlertDialog.Content className="delete-bot-dialog">
          <AlertDialog.Title>{t('Delete {{v0}}?', { v0: name })}</AlertDialog.Title>
          <AlertDialog.Description>
            {t('This permanently deletes this bot and its conversations. This can’t be undone.')}
          </AlertDialog.Description>
          <div className="modal-actions">
            <AlertDialog.Cancel className="button">{t('Cancel')}</AlertDialog.Cancel>
            <AlertDialog.Action className="button danger" onClick={onConfirm}>
              {t('Delete')}
            </AlertDialog.Action>
          </div>
        </AlertDialog.Content>
      </AlertDialog.Portal>
    </AlertDialog.Root>
  )
}
