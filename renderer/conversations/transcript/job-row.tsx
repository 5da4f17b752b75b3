import { Clock } from 'lucide-react'
import type { ChatMessage } from '#common/records/chat-message.ts'
import { app } from '#renderer/app/app.ts'

/** Says that the bot has made or changed a job. */
export function JobRow({ message: { content, data } }: { message: ChatMessage }) {
  // These words are part of the conversation, which is English in every language of the interface.
  const marker = data.action === 'updated' ? 'Job updated' : 'New Job'
  const title = data.title || data.name || content || 'Untitled job'
  return (
    <button type="button" className="job-created-marker" onClick={() => app().open({ pane: true })}>
      <Clock aria-hidden />
      {marker} "{title}"
    </button>
  )
}
