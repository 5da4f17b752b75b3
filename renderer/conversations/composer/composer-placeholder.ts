import type { Reference } from '#common/records/references.ts'
import { t } from '#renderer/data/texts.ts'

/** What an empty field asks for: about the meetings and actions it refers to, else what the caller says. */
export function composerPlaceholder(references: readonly Reference[], fallback: string) {
  const count = (kind: Reference['kind']) =>
    new Set(references.filter((reference) => reference.kind === kind).map(({ id }) => id)).size
  const meetings = count('meeting')
  const actions = count('action-item')
  if (meetings && actions) return t('Ask about this meeting context…')
  if (meetings) return meetings === 1 ? t('Ask about this meeting…') : t('Ask about these meetings…')
  if (actions) return actions === 1 ? t('Ask about this action…') : t('Ask about these actions…')
  return fallback
}
