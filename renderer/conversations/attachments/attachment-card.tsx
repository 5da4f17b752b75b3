/*
 * Draws one attachment as a tile whose main button opens a preview, and sets the buttons for
 * retrying, downloading and removing beside it as the item's state allows. What appears is worked
 * out anew at each render from the item, its picture and a few local states. A failed draft is
 * retried through the owner's onRetry, whereas a file of a sent message is completed by the card's
 * own useUploadRetry. An item without a status counts as stored and can be downloaded; with one it
 * can't.
 */
import { Download, RotateCw, X } from 'lucide-react'
import { useState } from 'react'
import { toast } from 'sonner'
import { messageOf } from '#common/message-of.ts'
import { readableFileName } from '#common/readable-file-name.ts'
import { MAX_ATTACHMENT_BYTES } from '#common/records/attachment.ts'
import { usePhoneLayout } from '#renderer/data/platform.ts'
import { t, useLocale } from '#renderer/data/texts.ts'
import { retryChatAttachment } from '#renderer/data/uploads.ts'
import { ErrorLine } from '#renderer/kit/error-line.tsx'
import { attachmentSubtitle, attachmentTitle, attachmentType } from '#renderer/kit/file-types.ts'
import { IconButton } from '#renderer/kit/icon-button.tsx'
import { LoadingSpinner } from '#renderer/kit/loading-spinner.tsx'
import { attachmentUploading, type ShownAttachment } from './attachment.ts'
import { chatImageSize } from './chat-image-size.ts'
import { useDownload } from './file-addresses.ts'
import { FileIcon } from './file-icon.tsx'
import { FilePreview, useFilePreviewSoon } from './file-preview.tsx'
import { localPicture } from './local-pictures.ts'
import { MeasuredPicture } from './measured-picture.tsx'
import { usePicture } from './thumbnails.ts'

type AttachmentCardProps = {
  item: ShownAttachment
  gallery: readonly ShownAttachment[]
  /**
   * Its presence also makes a failed upload visible on the card. The button itself needs the
   * item's id as well.
   */
  onRemove?: (id: string) => void
  onRetry?: (item: ShownAttachment) => void
  showUploadStatus?: boolean
  chat?: boolean
  named?: boolean
  /** The only photo of its message. */
  isSingle?: boolean
}

/** One file: a photo as its picture, any other with its name, kind and size. Opens its preview. */
export function AttachmentCard({
  item,
  gallery,
  onRemove,
  onRetry,
  showUploadStatus = false,
  chat = false,
  named = false,
  isSingle = false,
}: AttachmentCardProps) {
  useLocale()
  useFilePreviewSoon(item)
  const isPhone = usePhoneLayout()
  const picture = usePicture(item)
  // Filled by the picture's load event, for pictures whose size usePicture doesn't tell.
  const [measured, setMeasured] = useState({ width: 0, height: 0 })
  /** The browser can't show every kind of picture. */
  const [unreadable, setUnreadable] = useState<string>()
  const [isOpen, setOpen] = useState(false)
  const { download, downloading, error } = useDownload()
  const retry = useUploadRetry(item)

  const { id, status, size } = item
  const name = readableFileName(item.name)
  // A failure is remembered by address, not as a flag: the failed picture gives way to the icon,
  // while a new address for the same item is tried without any reset.
  const url = picture.url === unreadable ? undefined : picture.url
  const { color } = attachmentType(item)
  // A file of exactly the maximum size still passes, as it does in startUpload.
  const isTooLarge = size > MAX_ATTACHMENT_BYTES
  const hasFailed = status === 'error' && (showUploadStatus || onRemove !== undefined)
  const failure = hasFailed && (isTooLarge ? t('File too large') : t('Upload failed'))
  const description = failure || attachmentSubtitle(item)
  // A named or failed photo still shows its picture but keeps the caption, where its name or the
  // failure stands.
  const isPhoto = url !== undefined && !named && !failure
  // Until a size is known this is computed from 0 by 0, and again after the load event. Elsewhere
  // it stays undefined and the card gets no inline size.
  const box =
    isPhoto && chat && (isPhone || isSingle)
      ? chatImageSize(picture.width ?? measured.width, picture.height ?? measured.height)
      : undefined

  // The open button is blocked while a file uploads or has failed, unless there is a picture to
  // show: 'uploading' with an address can be opened, without one it can't.
  return (
    <div
      className={isPhoto ? 'attachment-card photo' : 'attachment-card'}
      style={{ '--file-color': color, ...(box && { width: box.width, aspectRatio: box.width / box.height }) }}
    >
      <button
        type="button"
        className="open"
        title={(failure && item.error) || name}
        aria-label={isPhoto ? `${name}, ${description}` : undefined}
        disabled={status !== undefined && status !== 'ready' && !url}
        onClick={() => setOpen(true)}
      >
        {url ? (
          <MeasuredPicture
            address={url}
            onLoad={({ naturalWidth: width, naturalHeight: height }) => setMeasured({ width, height })}
            onError={() => setUnreadable(url)}
          />
        ) : (
          <FileIcon item={item} loading={picture.loading} />
        )}
        {!isPhoto && (
          <span className="caption">
            <span className="name">
              <span className="title">{attachmentTitle(name)}</span>
              <span>{name.slice(attachmentTitle(name).length)}</span>
            </span>
            <small className={failure ? 'error-line' : undefined}>{description}</small>
          </span>
        )}
      </button>
      {(showUploadStatus || chat) && (attachmentUploading(item) || retry.isRunning) && (
        <LoadingSpinner label={t('Uploading {{v0}}', { v0: name })} />
      )}
      {hasFailed && onRetry && !isTooLarge && (
        <IconButton className="small" title={t('Retry upload')} onClick={() => onRetry(item)}>
          <RotateCw aria-hidden />
        </IconButton>
      )}
      {chat && item.upload_status === 'error' && !retry.isDone && (
        <button type="button" className="button small" disabled={retry.isRunning} onClick={retry.start}>
          {t('Retry upload')}
        </button>
      )}
      {!status && (
        <IconButton
          className="small download"
          title={t('Download {{v0}}', { v0: name })}
          disabled={downloading}
          onClick={() => void download(item, localPicture(item))}
        >
          {downloading ? <LoadingSpinner /> : <Download aria-hidden />}
        </IconButton>
      )}
      {onRemove && id && (
        <IconButton className="remove" title={t('Remove {{v0}}', { v0: name })} onClick={() => onRemove(id)}>
          <X aria-hidden />
        </IconButton>
      )}
      <ErrorLine>{error}</ErrorLine>
      {isOpen && <FilePreview item={item} gallery={gallery} onClose={() => setOpen(false)} />}
    </div>
  )
}

/** Completes the upload of a file whose message was sent without the whole of it. */
function useUploadRetry(item: ShownAttachment) {
  // 'done' hides the retry button even while the item still carries the upload_status 'error'.
  const [state, setState] = useState<'idle' | 'running' | 'done'>('idle')
  async function start() {
    // Set before the wait, since it disables the button and so keeps a second press from starting
    // a second upload.
    setState('running')
    try {
      await retryChatAttachment(item)
      setState('done')
    } catch (error) {
      // Back to idle, so that the button can be pressed again.
      setState('idle')
      toast.error(messageOf(error))
    }
  }
  // Failures end in the catch of start, so its promise can be dropped in a click handler.
  return { isRunning: state === 'running', isDone: state === 'done', start: () => void start() }
}
