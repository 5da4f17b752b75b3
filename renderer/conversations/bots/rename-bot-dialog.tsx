/*
 * Keeps the typed name in a draft of its own and sends it, trimmed, as a PATCH. The request runs
 * in the operation that the caller hands in, whose busy state and error drive the buttons and the
 * error line. When the request fails, neither callback runs, so the typed text stays for another
 * try.
 */
import { type FormEvent, useState } from 'react'
import type { Bot } from '#common/records/bot.ts'
import { requestPath } from '#common/request-path.ts'
import { useApi } from '#renderer/data/account.ts'
import { t, useLocale } from '#renderer/data/texts.ts'
import { Dialog } from '#renderer/kit/dialog.tsx'
import { ErrorLine } from '#renderer/kit/error-line.tsx'
import type { Operation } from '#renderer/kit/use-operation.ts'

type RenameBotDialogProps = {
  bot: Pick<Bot, 'id' | 'name'>
  /** The list's own: it does one thing at a time. */
  operation: Operation
  onRenamed: (name: string) => void
  onClose: () => void
}

export function RenameBotDialog({ bot, operation, onRenamed, onClose }: RenameBotDialogProps) {
  useLocale()
  const api = useApi()
  const [text, setText] = useState(bot.name)
  const { busy, error, run } = operation
  // "  Ada " is sent as "Ada". Spaces alone satisfy the field's `required` but give an empty name,
  // which disables Save and makes `save` return early.
  const name = text.trim()
  // Does nothing during a request; `save` calls `onClose` directly because its operation may still
  // count as busy then.
  const close = () => !busy && onClose()

  function save(event: FormEvent) {
    event.preventDefault()
    if (!name) return
    void run(async () => {
      await api(requestPath('bots', bot.id), 'PATCH', { name })
      onRenamed(name)
      onClose()
    })
  }

  return (
    <Dialog title={t('Rename Bot')} onClose={close}>
      <h2>{t('Rename Bot')}</h2>
      <form className="rename-bot" onSubmit={save}>
        <label className="field">
          <span className="label">{t('Bot name')}</span>
          <input
            className="text-input"
            required
            maxLength={80}
            value={text}
            onChange={({ currentTarget }) => setText(currentTarget.value)}
            onFocus={({ currentTarget }) => currentTarget.select()}
          />
        </label>
        <ErrorLine>{error}</ErrorLine>
        <div className="modal-actions">
          <button type="button" className="button" disabled={busy} onClick={close}>
            {t('Cancel')}
          </button>
          <button type="submit" className="button primary" disabled={busy || !name}>
            {busy ? t('Saving…') : t('Save')}
          </button>
        </div>
      </form>
    </Dialog>
  )
}
