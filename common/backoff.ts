/** Waiting time before try number `attempt` (from 0): doubles up to the cap. */
export function backoff(attempt: number, { base = 1_000, cap = 30_000, doublings = 5 } = {}) {
  return Math.min(cap, base * 2 ** Math.min(attempt, doublings))
}
