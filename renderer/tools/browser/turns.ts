/** One piece of work at a time, in the order in which it was asked for. */
export function createTurns() {
  let last: Promise<unknown> = Promise.resolve()
  let waiting = 0

  return {
    /** Whether anything runs or waits. */
    isTaken: () => waiting > 0,
    take<Result>(work: () => Promise<Result>): Promise<Result> {
      waiting += 1
      const turn = last.then(work).finally(() => {
        waiting -= 1
      })
      last = turn.catch(() => {})
      return turn
    },
  }
}
