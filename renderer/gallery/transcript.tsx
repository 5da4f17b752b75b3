/*
 * Builds two gallery screens from fixed sample data and exports them as ready elements under their
 * names. The working screen is plain markup, while the notices screen raises its notices from an
 * effect after mounting and has a Toaster of its own to show them.
 */
import { type ReactElement, useEffect } from 'react'
import { toast } from 'sonner'
import { ReactionBadge } from '#renderer/conversations/message/reaction-badge.tsx'
import { showNotice } from '#renderer/conversations/notifications/show-notice.tsx'
import { WorkingIndicator } from '#renderer/conversations/transcript/working-indicator.tsx'
import { t } from '#renderer/data/texts.ts'
import { Toaster } from '#renderer/kit/toaster.tsx'
import './transcript.css'

/**
 * A short text, none at all, and one long enough to strain the width. Each text is also the React
 * key of its row, so no two may be equal.
 */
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

function Notices() {
  useEffect(() => {
    const open = () => {}
    showNotice(
      {
        kind: 'meeting',
        title: 'Weekly design review',
        body: t('Meeting notes and action items are ready.'),
      },
      undefined,
      open,
    )
    showNotice(
      {
        kind: 'message',
        title: 'Travel',
        body: 'There is a train at 9:12 with one change. Shall I book the two seats at the window, as last time?',
      },
      { color: '#dc9e7e' },
      open,
    )
    // Toasts live in sonner's own store and would outlast the screen; dismiss without an id clears
    // them all.
    return () => void toast.dismiss()
  }, [])
  return (
    <main>
      <Toaster expand />
    </main>
  )
}

export const transcriptScreens: Record<string, ReactElement> = { working: <Working />, notices: <Notices /> }
