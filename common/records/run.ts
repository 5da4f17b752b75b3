/** One row of a bot's run list. */
export type Run = {
  id: string
  /** The runtime's thread of the run. */
  agent_thread_id: string
  /** The runtime's own run id. */
  agent_run_id: string
  created_at: string
  /** "queued", "running" and "waiting" are active; "completed", "failed", "canceled" and "cancelled" ended. */
  status?: string
  /** "worker" marks the run of a worker; older rows say it in `kind`. */
  session_kind?: string
  kind?: string
  payload?: { browser_wait?: boolean }
}

/** The runtime's answer to an accepted message. */
export type AcceptedChat = {
  accepted?: boolean
  /** Public id of the run that the message started. */
  run_id: string
  thread_id: string
  native_run_id: string
  /** Added by the client. */
  bot_id?: string
}

/** One run of an activity thread. */
export type Execution = {
  native_run_id: string
  run_id: string
  role: 'main' | 'worker'
  /** Added by the client: the thread that the execution came from. */
  thread_id?: string
}

/** A thread of a bot on the agent runtime, with what it is doing. */
export type ActivityThread = {
  thread_id: string
  bot_id: string
  status: 'busy' | 'idle' | 'interrupted' | 'error'
  executions?: Execution[]
}
