import { useEffect } from 'react'
import { desktop } from './desktop.ts'

/** What other screens may ask of the notifications inside the page. */
type ActiveWebNotifications = {
  soundsEnabled: () => boolean
  setSounds: (enabled: boolean) => Promise<void>
  /** Forgets to call the user to what is on screen now. */
  clearViewed: () => void
}

type MeetingView = { owner: string; id: string }

/** The signed-in user's; none on the desktop, which has notifications of its own. */
let active: ActiveWebNotifications | null = null
let meetingView: MeetingView | null = null
const soundListeners = new Set<() => void>()

export function setActiveWebNotifications(notifications: ActiveWebNotifications | null) {
  active = notifications
  publishWebSounds()
}

export function publishWebSounds() {
  for (const listener of soundListeners) listener()
}

export function subscribeWebSounds(listener: () => void) {
  soundListeners.add(listener)
  return () => void soundListeners.delete(listener)
}

export function webSoundsEnabled() {
  return active?.soundsEnabled() ?? false
}

/** Fails with a text for the user when the page may not play sound. */
export async function setWebSoundsEnabled(enabled: boolean) {
  await active?.setSounds(enabled)
}

/** Tells that this meeting is on screen, so that nobody is called to what they are reading. */
export function useWebMeetingView(owner: string, id: string | null | undefined) {
  useEffect(() => {
    if (desktop || !id) return
    const view = { owner, id }
    meetingView = view
    active?.clearViewed()
    return () => {
      if (meetingView === view) meetingView = null
    }
  }, [owner, id])
}

export function viewedMeeting(owner: string) {
  return meetingView?.owner === owner ? meetingView.id : null
}
