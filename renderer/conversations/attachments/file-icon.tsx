/*
 * Draws the icon for a file's type, or a spinner in its place while a thumbnail loads; the type's
 * colour reaches the stylesheet as a custom property on the surrounding span.
 */
import { t } from '#renderer/data/texts.ts'
import { attachmentType, fileIcons } from '#renderer/kit/file-types.ts'
import { LoadingSpinner } from '#renderer/kit/loading-spinner.tsx'
import type { ShownAttachment } from './attachment.ts'

/** Shows what kind a file is of. */
export function FileIcon({ item, loading = false }: { item: ShownAttachment; loading?: boolean }) {
  const { icon, color } = attachmentType(item)
  const Icon = fileIcons[icon]
  return (
    <span className="file-icon" style={{ '--file-color': color }}>
      {loading ? <LoadingSpinner label={t('Loading thumbnail')} /> : <Icon aria-hidden />}
    </span>
  )
}
