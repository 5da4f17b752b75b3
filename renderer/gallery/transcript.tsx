import type { ReactElement } from 'react'
import { ReactionBadge } from '../conversations/transcript/reaction-badge.tsx'
import { WorkingIndicator } from '../conversations/transcript/working-indicator.tsx'
import './transcript.css'

const activities = [
  'Reading the notes of last time',
  '',
  'Comparing the offers of Northwind, Contoso and the three others that you sent me before the weekend',
]

function Working() {
  return (
    <main className="gallery-transcript">
      <div>
        <ReactionBadge reaction="❤️" label="Bot reacted ❤️" botReaction="❤️" />
        <ReactionBadge reaction="👍 🎉" label="You reacted 👍; Bot reacted 🎉" botReaction="🎉" />
      </div>
      {activities.map((activity) => (
        <WorkingIndicator key={activity} visible activity={activity} />
      ))}
    </main>
  )
}

export const transcriptScreens: Record<string, ReactElement> = { working: <Working /> }
