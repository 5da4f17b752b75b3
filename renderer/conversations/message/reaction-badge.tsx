import { useEffect, useState } from 'react'
import { t, useLocale } from '#renderer/data/texts.ts'
import { useLastShown } from '../use-last-shown.ts'
import { createReactionFeedback, incomingReactionFeedback } from './reaction-feedback.ts'
import './reaction-badge.css'

type ReactionBadgeProps = {
  /** The emoji of all who reacted. */
  reaction: string | null
  /** Who reacted with what. */
  label: string
  botReaction: string | null
  /** Whether the phone ticks when the bot reacts. */
  feedbackEnabled?: boolean
}

const leavingTime = 180

/** The reactions to a message. */
export function ReactionBadge({ reaction, label, botReaction, feedbackEnabled = false }: ReactionBadgeProps) {
  useLocale()
  const { shown, isLeaving } = useLastShown(reaction || null, leavingTime)
  const [observe] = useState(() => createReactionFeedback(incomingReactionFeedback))

  useEffect(() => {
    const look = () => observe(botReaction, feedbackEnabled && document.visibilityState === 'visible')
    look()
    if (!feedbackEnabled) return
    function visibilityChanged() {
      // What came while nobody looked is not news when they come back.
      observe(null, false)
      look()
    }
    document.addEventListener('visibilitychange', visibilityChanged)
    return () => document.removeEventListener('visibilitychange', visibilityChanged)
  }, [observe, botReaction, feedbackEnabled])

  if (!shown) return null
  return (
    <span
      // A new element for each reaction, so that a changed one enters again.
      key={shown}
      className={isLeaving ? 'reaction-badge leaving' : 'reaction-badge'}
      role="img"
      title={label}
      aria-label={label || t('Reaction {{v0}}', { v0: shown })}
      aria-hidden={isLeaving}
    >
      {shown}
    </span>
  )
}
