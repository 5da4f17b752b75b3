/*
 * Shows a reference as a button that hands the same reference to `onOpen` when clicked.
 */
import type { Reference } from '#common/records/references.ts'
import { t, useLocale } from '#renderer/data/texts.ts'
import { ReferenceContent } from '../references/reference-content.tsx'

type ComposerChipProps = { reference: Reference; onOpen: (reference: Reference) => void }

/**
 * Looked up by the reference's kind, so each kind needs an entry; in English, a bot titled "Ada"
 * is announced as "Open bot: Ada".
 */
const openLabels = {
  bot: 'Open bot: {{v0}}',
  meeting: 'Open meeting: {{v0}}',
  'action-item': 'Open action: {{v0}}',
} as const

export function ComposerChip({ reference, onOpen }: ComposerChipProps) {
  useLocale()
  const { kind, title } = reference
  return (
    <button
      type="button"
      className="reference-chip"
      title={title}
      aria-label={t(openLabels[kind], { v0: title })}
      // The caret stays where it is.
      onMouseDown={(event) => event.preventDefault()}
      onClick={() => onOpen(reference)}
    >
      <ReferenceContent reference={reference} />
    </button>
  )
}
