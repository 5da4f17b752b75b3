import { useEffect, useRef } from 'react'
import type { ChatMessage } from '#common/records/chat-message.ts'
import { useApp } from '#renderer/app/app.ts'

/** Brings the message that the user came for into view, once. */
export function useMessageTarget(messages: readonly ChatMessage[]) {
  const target = useApp(({ messageTarget }) => messageTarget)
  const shown = useRef<object>(null)
  useEffect(() => {
    const place = messages.findIndex(({ id }) => id === target?.id)
    if (!target || shown.current === target || place === -1) return
    const show = () => {
      const element = elementAt(messages, place)
      // A long one is read from its beginning.
      const isLong = element && element.offsetHeight > innerHeight / 2
      element?.scrollIntoView({ block: isLong ? 'start' : 'center' })
    }
    const frame = requestAnimationFrame(() => {
      shown.current = target
      show()
      // Firefox draws the messages above only now, which may push this one out of view.
      requestAnimationFrame(() => requestAnimationFrame(show))
    })
    return () => cancelAnimationFrame(frame)
  }, [target, messages])
}

/** An answer shows in its question, and a note of a job or an exchange below the message before it. */
function elementAt(messages: readonly ChatMessage[], place: number) {
  for (const { id } of messages.slice(0, place + 1).reverse()) {
    const element = document.getElementById(`message-${id}`)
    if (element) return element
  }
  return undefined
}
