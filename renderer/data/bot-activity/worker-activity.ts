/** A worker begins or ends a step. */
export type WorkerActivityEvent = {
  run_id: string
  call_id: string
  phase: 'start' | 'finish'
  generated_at?: string
  /** What the worker does, on "start". */
  activity?: string
}

/** Tells in one line what a bot's workers are doing. Events may come twice and out of order. */
export class WorkerActivity {
  readonly #since: number
  readonly #seen = new Set<string>()
  readonly #active = new Map<string, { run: string; label: string; at: number }>()
  #mainBusy = false

  /** Events made before `since` (in milliseconds) are old news. */
  constructor(since = Number.NEGATIVE_INFINITY) {
    this.#since = since
  }

  /** Nothing while the bot itself is at work: its own line is shown then. */
  get label() {
    if (this.#mainBusy) return null
    let newest: { label: string; at: number } | undefined
    for (const call of this.#active.values()) if (!newest || call.at >= newest.at) newest = call
    return newest?.label ?? null
  }

  accept({ run_id, call_id, phase, generated_at = '', activity }: WorkerActivityEvent, mainBusy: boolean) {
    const key = `${run_id}:${call_id}`
    if (phase === 'finish') this.#active.delete(key)
    else if (!this.#seen.has(key)) {
      const at = Date.parse(generated_at)
      if (at >= this.#since && activity) this.#active.set(key, { run: run_id, label: activity, at })
    }
    this.#seen.add(key)
    this.#mainBusy = mainBusy
    return this.label
  }

  /** `workers` names the worker runs that still go on. */
  reconcile(mainBusy: boolean, workers: readonly string[]) {
    this.#mainBusy = mainBusy
    for (const [key, { run }] of this.#active) if (!workers.includes(run)) this.#active.delete(key)
    return this.label
  }

  finishRun(run: string) {
    for (const [key, call] of this.#active) if (call.run === run) this.#active.delete(key)
  }
}
