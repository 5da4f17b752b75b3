/** What starts an event job: one kind of event of one connected account. */
export type JobTrigger = {
  app: string
  connected_account_id: string
  service: string
  event: string
  account_email: string
  enabled: boolean
  /** "active" when healthy. */
  status: string
  error?: string | null
}

/** A scheduled, triggered or on-demand task of a bot. */
export type Job = {
  id: string
  name: string
  title?: string
  /** "event", "on-demand", "memory" (the bot's own upkeep, never listed); anything else is a schedule. */
  trigger: string
  schedule?: string
  schedule_label?: string
  timezone?: string
  instruction: string
  enabled: boolean
  running: boolean
  triggers?: JobTrigger[]
}
