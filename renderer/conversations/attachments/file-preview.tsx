import { createPortal } from 'react-dom'
import { previewKind } from '#renderer/kit/file-types.ts'
import { codeOnDemand, OnDemand, useSoon } from '#renderer/kit/on-demand.tsx'
import type { ShownAttachment } from './attachment.ts'

export type FilePreviewProps = {
  item: ShownAttachment
  /** The other pictures to step through. */
  gallery?: readonly ShownAttachment[]
  onClose: () => void
}

const pictures = codeOnDemand(() => import('./image-file-preview.tsx'))
const documents = codeOnDemand(() => import('./document-file-preview.tsx'))
const isPicture = (item: ShownAttachment) => previewKind(item) === 'image'

/** For whoever shows a file that may be opened next. */
export const useFilePreviewSoon = (item: ShownAttachment) => useSoon(isPicture(item) ? pictures : documents)

/** Opens a file over everything else: a picture in the viewer, any other as far as it can be shown. */
export function FilePreview({ item, gallery = [], onClose }: FilePreviewProps) {
  return createPortal(
    isPicture(item) ? (
      <OnDemand code={pictures}>
        {({ ImageFilePreview }) => <ImageFilePreview item={item} gallery={gallery} onClose={onClose} />}
      </OnDemand>
    ) : (
      <OnDemand code={documents}>
        {({ DocumentFilePreview }) => <DocumentFilePreview item={item} onClose={onClose} />}
      </OnDemand>
    ),
    // The card that opens it may stand in something that moves or clips.
    document.body,
  )
}
