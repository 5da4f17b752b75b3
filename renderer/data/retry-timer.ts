import { backoff } from '#common/backoff.ts'

/** Repeats `work` after pauses that grow until `reset`. */
export function createRetryTimer(work: () => void, pauses?: Parameters<typeof backoff>[1]) {
  let timer: ReturnType<typeof setTimeout> | undefined
  let retries = 0
  return {
    /** Does nothing while a retry is due anyway. */
    schedule() {
      timer ??= setTimeout(
        () => {
          timer = undefined
          work()
        },
        backoff(retries++, pauses),
      )
    },
    /** For when there is hope: what is due later is tried now. */
    hasten() {
      if (timer === undefined) return
      this.cancel()
      work()
    },
    cancel() {
      clearTimeout(timer)
      timer = undefined
    },
    reset() {
      retries = 0
    },
    /** Nothing is left to repeat. */
    end() {
      this.cancel()
      this.reset()
    },
  }
}
