import type { Interference, RecordedRequest } from '#local/service/contract.ts'
import type { Random } from './random.ts'

/** A service on its worst day: a third of the requests end badly, another third comes late. */
export function createFaults(random: Random) {
  const suffered = new Map<RecordedRequest, Interference>()
  const kinds: [string, number, () => Interference][] = [
    ['500', 0.1, () => ({ status: 500 })],
    ['429', 0.1, () => ({ status: 429 })],
    ['cut before', 0.06, () => ({ drop: 'request' })],
    ['cut after', 0.06, () => ({ drop: 'answer' })],
    ['delayed', 0.3, () => ({ delay: random.between(20, 600) })],
  ]
  const counts = Object.fromEntries(kinds.map(([name]) => [name, 0]))

  function rule(request: RecordedRequest) {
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
    const { status, drop } = suffered.get(request) ?? {}
    return status === undefined && drop !== 'request' && (request.status ?? 200) < 400
  }

  return { rule, wasServed, counts }
}
