/*
 * Draws the button that opens and closes the live chat, with three dots in place of its icon while
 * a question is being sent or the meeting reports work. It keeps no state: the chat's store
 * decides what is drawn, and a press goes back to the chat.
 */
import { MessageCircle } from 'lucide-react'
import { useStore } from 'zustand'
import { t } from '#renderer/data/texts.ts'
import type { LiveChat } from './live-chat.ts'
import type { Overlay } from './overlay.ts'

/** Opens the questions about the meeting, while they can be asked. */
export function ChatButton({ chat, overlay }: { chat: LiveChat; overlay: Overlay }) {
  const { isEnabled, isOpen, isSending, live } = useStore(chat.store)
  // The divider goes with the button, so no stray line is left in the bar.
  if (!isEnabled) return null
  return (
    <>
      <button
        type="button"
        className="icon"
        title={t('Ask about meeting')}
        aria-label={t('Meeting chat')}
        aria-expanded={isOpen}
        onClick={() => {
          overlay.closeMenu()
          chat.toggle()
        }}
      >
        {isSending || live?.working ? (
          <span className="typing-dots">
            <i />
            <i />
            <i />
          </span>
        ) : (
          <MessageCircle aria-hidden />
        )}
      </button>
      <span className="divider" />
    </>
  )
}
