import { createElement } from 'react'
import { createRoot } from 'react-dom/client'
import { meetingTarget } from '#renderer/app/place.ts'
import { OpenMeeting } from '#renderer/meetings/detail/open-meeting.tsx'
import { followAccounts } from '#renderer/shell/follow-account.ts'
import '#renderer/styles/layers.css'

/** A meeting's own screen, and what the app does by itself for its user, without the app around it. */
export function showMeeting(id: string) {
  followAccounts()
  const references = { has: () => false }
  createRoot(document.body).render(createElement(OpenMeeting, { target: meetingTarget(id), references }))
}
