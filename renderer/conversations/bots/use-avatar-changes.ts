import { useState } from 'react'
import type { Bot } from '#common/records/bot.ts'
import { requestPath } from '#common/request-path.ts'
import { useApi } from '#renderer/data/account.ts'
import { createRequestIds } from '#renderer/data/request-ids.ts'
import { t } from '#renderer/data/texts.ts'
import { useOperation } from '#renderer/kit/use-operation.ts'
import { avatarImage, avatarMessage } from './avatar-image.ts'

export type AvatarEditorProps = {
  bot: Bot
  /** After the picture was saved. */
  onChanged: () => void
  /** After the bot got the request for a picture; tells whether the user was still waiting for that. */
  onSent: (isWaiting: boolean) => void
}

/** The ways to another picture, one at a time. */
export function useAvatarChanges({ bot, onChanged, onSent }: AvatarEditorProps) {
  const { busy, error, run, clearError } = useOperation(t('Could not update avatar.'))
  const api = useApi()
  const [requestIds] = useState(createRequestIds)
  const [prompt, setPrompt] = useState('')

  async function save(avatar: string) {
    await api(requestPath('bots', bot.id), 'PATCH', { avatar })
    onChanged()
  }

  const reset = (finish: () => void) => run(() => save('').then(finish))

  function upload(file: File, finish: () => void, preview?: (picture: string | null) => void) {
    return run(async () => {
      const picture = await avatarImage(file)
      preview?.(picture)
      try {
        await save(picture)
      } catch (error) {
        preview?.(null)
        throw error
      }
      finish()
    })
  }

  /** `finish` closes what the user waits in, and tells whether it was still open. */
  function generate(finish: () => boolean) {
    if (!prompt.trim()) return
    void run(async () => {
      const content = avatarMessage(prompt)
      await api(requestPath('bots', bot.id, 'messages'), 'POST', {
        content,
        request_id: requestIds.idFor(bot.id, content),
      })
      requestIds.settle(bot.id)
      setPrompt('')
      onSent(finish())
    })
  }

  return { busy, error, clearError, prompt, setPrompt, reset, upload, generate }
}
