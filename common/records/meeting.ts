import type { ActionItem } from './action-item.ts'

/** One transcript segment; its position in the list identifies it. */
export type Utterance = {
  speaker: string
  text: string
  /** Seconds within the recording. */
  start: number
  end: number
}

/** A recorded meeting; its recording has the same id and the same status members. */
export type Meeting = {
  id: string
  title: string
  started_at?: string
  /** "scheduled", "capturing", "canceled", "uploading", "queued", "preparing", "transcribing", "ready", "failed" or "uncertain". */
  status?: string
  /** Of notes and actions: "queued", "running", "waiting", "failed", "stopped" or "canceled". */
  processing_status?: string
  processing_stage?: string
  /** "google_meet", "teams", "zoom", "slack", "whatsapp", "phone_call", "desktop" or "microphone". */
  source?: string
  /** Attendee names while there are no utterances. */
  participants?: string[]
  added_attendees?: string[]
  /** Speaker labels that are not people. */
  anonymous_speakers?: string[]
  utterances?: Utterance[]
  transcript?: string
  /** Markdown. */
  notes?: string
  action_items?: ActionItem[]
  /** Seconds. */
  duration?: number
  avatar?: { name?: string; email?: string; person_id?: string; source?: string }
  error?: string
  /** Only in the answer to an edit of speakers. */
  undo_token?: string
  /** Client only: a recording that still waits on this computer. */
  local?: boolean
}
