import { CornerUpLeft } from 'lucide-react'
import { ReplyPreview } from '../references/reply-preview.tsx'

/** Stands above a message: what it replies to. */
export function RepliedTo({ content }: { content: string }) {
  return (
    <div className="replied-to">
      <CornerUpLeft aria-hidden />
      <span>
        <ReplyPreview content={content} />
      </span>
    </div>
  )
}
