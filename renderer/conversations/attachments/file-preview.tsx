import { createPortal } from 'react-dom'
import type { ShownAttachment } from './attachment.ts'
import { DocumentFilePreview } from './document-file-preview.tsx'
import { previewKind } from './file-types.ts'
import { ImageFilePreview } from './image-file-preview.tsx'

export type FilePreviewProps = {
  item: ShownAttachment
  /** The other pictures to step through. */
  gallery?: readonly ShownAttachment[]
  onClose: () => void
}

/** Opens a file over everything else: a picture in the viewer, any other as far as it can be shown. */
export function FilePreview({ item, gallery = [], onClose }: FilePreviewProps) {
  return createPortal(
    previewKind(item) === 'image' ? (
      <ImageFilePreview item={item} gallery={gallery} onClose={onClose} />
    ) : (
      <DocumentFilePreview item={item} onClose={onClose} />
    ),
    // The card that opens it may stand in something that moves or clips.
    document.body,
  )
}
