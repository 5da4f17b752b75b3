import { previewKind } from '#renderer/kit/file-types.ts'
import type { ShownAttachment } from './attachment.ts'
import { AttachmentCard } from './attachment-card.tsx'
import './attachment-cards.css'

type AttachmentCardsProps = {
  items: readonly ShownAttachment[]
  /** The pictures that the viewer steps through. */
  gallery?: readonly ShownAttachment[]
  onRemove?: (id: string) => void
  onRetry?: (item: ShownAttachment) => void
  showUploadStatus?: boolean
  /** The files of a message: photos stand together below the others. */
  chat?: boolean
  /** The user's own message. */
  userChat?: boolean
  /** Photos too show their names, to be found by them. */
  named?: boolean
}

export function AttachmentCards({
  items,
  gallery,
  onRemove,
  onRetry,
  showUploadStatus = false,
  chat = false,
  userChat = false,
  named = false,
}: AttachmentCardsProps) {
  const images = items.filter((item) => previewKind(item) === 'image')
  const card = (item: ShownAttachment) => (
    <AttachmentCard
      // The same from draft to sent message, so that a photo stays in view.
      key={item.path}
      item={item}
      gallery={gallery ?? images}
      onRemove={onRemove}
      onRetry={onRetry}
      showUploadStatus={showUploadStatus}
      chat={chat}
      named={named}
      isSingle={chat && images.length === 1}
    />
  )
  if (!chat) return <div className="attachment-cards">{items.map(card)}</div>
  return (
    <div className={userChat ? 'attachment-cards chat of-user' : 'attachment-cards chat'}>
      {items.filter((item) => !images.includes(item)).map(card)}
      {images.length > 0 && <div className="photos">{images.map(card)}</div>}
    </div>
  )
}
