/** A task drawn from a meeting or added by hand. */
export type ActionItem = {
  id: string
  content: string
  /** Markdown. */
  description?: string
  /** A local calendar day, YYYY-MM-DD; empty for none. */
  due_date?: string
  assignee?: string
  assignee_person_id?: string | null
  completed: boolean
  /** "working" while a bot works on it. */
  activity?: string
  meeting_id?: string
  meeting_title?: string
  meeting_source?: string
  /** Seconds from the start of the recording. */
  source_start?: number | null
  created_at: string
}
