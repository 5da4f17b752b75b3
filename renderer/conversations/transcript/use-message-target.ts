import { useEffect, useRef } from 'react'
import type { ChatMessage } from '#common/records/chat-message.ts'
import { useApp } from '#renderer/app/app.ts'

/** Brings the message that the user came for into view, once. */
export function useMessageTarget(messages: readonly ChatMessage[]) {
  const target = useApp(({ messageTarget }) => messageTarget)
  const shown = useRef<object>(null)
  useEffect(() => {
    if (!target || shown.current === target || !messages.some(({ id }) => id === target.id)) return
    const show = () => document.getElementById(`message-${target.id}`)?.scrollIntoView({ block: 'center' })
    const frame = requestAnimationFrame(() => {
      shown.current = target
      show()
      // Firefox draws the messages above only now, which may push this one out of view.
      requestAnimationFrame(() => requestAnimationFrame(show))
    })
    return () => cancelAnimationFrame(frame)
  }, [target, messages])
}
