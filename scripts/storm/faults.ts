import { setTimeout as wait } from 'node:timers/promises'
import type { Interference, RecordedRequest } from '#local/service/contract.ts'
import type { Random } from './random.ts'

/** So short that every outage outlasts the session. */
export const accessTokenSeconds = 2
const outageLength = { least: 1_500, most: 3_000 }

/** How the whole service can be out for a while. */
const outages = {
  'answers with 503': { status: 503 },
  'cuts every connection': { drop: 'request' },
  'never answers': { silence: 'request' },
} satisfies Record<string, Interference>

/** A service on its worst day: a third of the requests end badly, another fifth comes late. */
export function createFaults(random: Random) {
  const suffered = new Map<RecordedRequest, Interference>()
  let outage: Interference | undefined
  const kinds: [string, number, () => Interference][] = [
    ['500', 0.07, () => ({ status: 500 })],
    ['429', 0.07, () => ({ status: 429 })],
    ['cut before', 0.05, () => ({ drop: 'request' })],
    ['cut after', 0.05, () => ({ drop: 'answer' })],
    ['silent before', 0.03, () => ({ silence: 'request' })],
    ['silent after', 0.03, () => ({ silence: 'answer' })],
    ['half an answer', 0.03, () => ({ silence: 'half' })],
    ['delayed', 0.2, () => ({ delay: random.between(20, 600) })],
  ]
  const counts = Object.fromEntries(kinds.map(([name]) => [name, 0]))

  function rule(request: RecordedRequest) {
    if (outage) {
      suffered.set(request, outage)
      return outage
    }
    // Every other request waits for a token that holds, so this one meets fewer faults.
    if (request.path.startsWith('/auth/') && random.next() < 0.7) return undefined
    let chance = random.next()
    for (const [name, share, interfere] of kinds) {
      chance -= share
      if (chance >= 0) continue
      counts[name] = (counts[name] ?? 0) + 1
      const interference = interfere()
      suffered.set(request, interference)
      return interference
    }
    return undefined
  }

  /** Whether the service did what the request asked, whatever its client heard of it. */
  function wasServed(request: RecordedRequest) {
    const { status, drop, silence } = suffered.get(request) ?? {}
    return (
      status === undefined && drop !== 'request' && silence !== 'request' && (request.status ?? 200) < 400
    )
  }

  return {
    rule,
    wasServed,
    counts,
    /** Lets everything fail in the same way for a while, once in each way. */
    async interrupt() {
      for (const next of Object.values(outages)) {
        await wait(random.between(2_000, 4_000))
        outage = next
        await wait(random.between(outageLength.least, outageLength.most))
        outage = undefined
      }
    },
  }
}
