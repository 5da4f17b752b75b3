/** Runs one piece of work at a time under a name, over all tabs and windows of this browser. */
export function withNamedLock<Result>(name: string, work: () => Promise<Result>): Promise<Result> {
  return navigator.locks.request(name, work)
}
