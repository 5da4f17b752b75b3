/*
 * Shows a form with a live preview of the bot to be made, and hands id, name and colour to the
 * caller on submit. The operation hook supplies the busy state that locks the form and the error
 * shown above the button.
 */
import { type FormEvent, useState } from 'react'
import type { Bot } from '#common/records/bot.ts'
import { createRequestIds } from '#renderer/data/request-ids.ts'
import { t, useLocale } from '#renderer/data/texts.ts'
import { Avatar } from '#renderer/kit/avatar.tsx'
import { Dialog } from '#renderer/kit/dialog.tsx'
import { ErrorLine } from '#renderer/kit/error-line.tsx'
import { useOperation } from '#renderer/kit/use-operation.ts'
import { newBotColor } from './new-bot-color.ts'
import './create-teammate.css'

type CreateTeammateProps = {
  bots: readonly Bot[]
  /** Makes the bot and leaves the dialog. */
  onCreate: (id: string, name: string, color: string) => Promise<unknown>
  /**
   * Not called while a creation is running, so its failure still has a place to appear.
   */
  onClose: () => void
}

/** Names a new bot on the phone. */
export function CreateTeammate({ bots, onCreate, onClose }: CreateTeammateProps) {
  useLocale()
  const [text, setText] = useState('')
  // Chosen once on opening; a list that changes meanwhile doesn't recolour the preview, and the
  // colour seen is the one sent.
  const [color] = useState(() => newBotColor(bots))
  const { busy, error, run } = useOperation()
  // One instance for the dialog's lifetime, so a second try asks the same object for its id.
  const [requestIds] = useState(createRequestIds)
  const name = text.trim()

  function create(event: FormEvent) {
    // Keeps the browser from submitting the form itself and loading a new page.
    event.preventDefault()
    // A name of mere spaces trims to nothing and sends nothing.
    if (name) void run(() => onCreate(requestIds.idFor('new bot', name), name, color))
  }

  return (
    <Dialog title={t('Create New Bot')} className="create-teammate" onClose={() => !busy && onClose()}>
      <h2>{t('Create New Bot')}</h2>
      <form onSubmit={create}>
        <Avatar bot={{ name: name || t('New bot'), color }} large />
        <input
          className="text-input large"
          aria-label={t('Bot name')}
          placeholder={t('New bot')}
          maxLength={100}
          autoComplete="off"
          disabled={busy}
          value={text}
          onChange={({ currentTarget }) => setText(currentTarget.value)}
        />
        <ErrorLine>{error}</ErrorLine>
        <button type="submit" className="button primary large" disabled={busy || !name}>
          {busy ? t('Creating…') : t('Create')}
        </button>
      </form>
    </Dialog>
  )
}
