import type { Bot } from '#common/records/bot.ts'
import type { ActivityThread, Execution } from '#common/records/run.ts'

/**
 * The threads in which bots are at work. A list that was asked for before a thread changed never overrules that
 * change, however late it arrives.
 */
export class BotActivity {
  #version = 0
  #snapshot: readonly ActivityThread[] = []
  /** By thread, the version that it was last set in by itself. */
  readonly #revisions = new Map<string, number>()
  readonly #threads = new Map<string, ActivityThread>()
  readonly #listeners = new Set<() => void>()

  readonly getVersion = () => this.#version
  readonly getSnapshot = () => this.#snapshot
  readonly subscribe = (listener: () => void) => {
    this.#listeners.add(listener)
    return () => void this.#listeners.delete(listener)
  }

  publish() {
    this.#snapshot = [...this.#threads.values()]
    for (const listener of this.#listeners) listener()
  }

  set(thread: ActivityThread) {
    this.#version += 1
    this.#revisions.set(thread.thread_id, this.#version)
    if (thread.status === 'busy') this.#threads.set(thread.thread_id, thread)
    else this.#threads.delete(thread.thread_id)
    this.publish()
  }

  /** Takes in the list of busy threads that was asked for in version `started`. */
  reconcile(threads: readonly ActivityThread[], started: number) {
    const isOlder = (id: string) => (this.#revisions.get(id) ?? 0) <= started
    const listed = new Set(threads.map(({ thread_id }) => thread_id))
    for (const id of this.#threads.keys()) if (!listed.has(id) && isOlder(id)) this.#threads.delete(id)
    for (const thread of threads) if (isOlder(thread.thread_id)) this.#threads.set(thread.thread_id, thread)
    this.publish()
  }

  clear() {
    this.#version += 1
    this.#threads.clear()
    this.#revisions.clear()
    this.publish()
  }
}

export const botActivity = new BotActivity()

/** Marks the bots at work. The others stay the same objects, so that their rows need no new drawing. */
export function withBotActivity(bots: readonly Bot[], threads: readonly ActivityThread[]) {
  const busy = new Set(busyThreads(threads).map(({ bot_id }) => bot_id))
  return bots.map((bot) => (busy.has(bot.id) && !bot.busy ? { ...bot, busy: true } : bot))
}

/** What a bot is executing, with the threads it happens in. */
export function botExecutions(threads: readonly ActivityThread[], bot: string): Execution[] {
  return busyThreads(threads)
    .filter(({ bot_id }) => bot_id === bot)
    .flatMap(({ thread_id, executions }) =>
      (executions ?? []).map((execution) => ({ ...execution, thread_id })),
    )
}

function busyThreads(threads: readonly ActivityThread[]) {
  return threads.filter(({ status }) => status === 'busy')
}
