import { plainTextPreview } from '#common/message-text/plain-text-preview.ts'
import type { Bot } from '#common/records/bot.ts'
import { t } from '#renderer/data/texts.ts'

/** The line below a bot's name: what the user was writing, else what was said last. */
export function conversationLine(
  { preview, label }: Pick<Bot, 'preview' | 'label'>,
  draft: string | undefined,
) {
  if (draft) return t('Draft: {{v0}}', { v0: plainTextPreview(draft) })
  return plainTextPreview(preview || label || '') || t('New conversation')
}
