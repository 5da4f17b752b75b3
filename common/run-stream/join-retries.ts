import { backoff } from '../backoff.ts'

/** How often the stream of a run is joined again after it failed. */
export const mostJoinRetries = 5

/** Half a second before the first retry, eight before the last. */
export function joinRetryDelay(retries: number) {
  return backoff(retries, { base: 500, cap: 8_000 })
}
