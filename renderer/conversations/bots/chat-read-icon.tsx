/*
 * Draws the bubble through a mask whose black shapes become holes, so the check mark or the gap
 * around the dot shows whatever lies behind the icon.
 */
import { useId } from 'react'

const chatReadBubble =
  'M5 3h14a3.5 3.5 0 0 1 3.5 3.5v8A3.5 3.5 0 0 1 19 18h-8.6l-5.1 3.9c-.7.5-1.6 0-1.6-.8V18A3.5 3.5 0 0 1 1.5 14.5v-8A3.5 3.5 0 0 1 5 3Z'
const chatReadCheck = 'm8.2 10.6 2.6 2.6 5-5.2'

/** A speech bubble: with a check mark for "read", with a dot for "unread". */
export function ChatReadIcon({ read }: { read: boolean }) {
  // Mask ids count for the whole document, and a list shows many icons at once; a shared id could
  // apply another icon's mask.
  const mask = useId()
  return (
    <svg width={22} height={22} viewBox="0 0 24 24" aria-hidden>
      <mask id={mask}>
        <rect width="24" height="24" fill="white" />
        {read ? (
          <path
            d={chatReadCheck}
            fill="none"
            stroke="black"
            strokeWidth={2.2}
            strokeLinecap="round"
            strokeLinejoin="round"
          />
        ) : (
          <circle cx="19.5" cy="4.5" r="4.5" fill="black" />
        )}
      </mask>
      <path d={chatReadBubble} fill="currentColor" mask={`url(#${mask})`} />
      {!read && <circle cx="19.5" cy="4.5" r="3.1" fill="currentColor" />}
    </svg>
  )
}
