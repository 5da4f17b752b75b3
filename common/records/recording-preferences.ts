/** How the user's meetings are recorded unless they say otherwise. Any field may be missing. */
export type RecordingPreferences = {
  /** "invite" sends the meeting bot, "desktop" records on the user's computer. */
  recording_method?: string
  auto_record?: boolean
  /** Automatic recording covers the meetings of the connected calendar. */
  auto_record_calendar?: boolean
  /** Automatic recording covers the meetings that the desktop app finds by itself. */
  auto_detect_meetings?: boolean
  /** False leaves the picture out of what is uploaded. */
  save_recordings?: boolean
  calendar_error?: string | null
}
