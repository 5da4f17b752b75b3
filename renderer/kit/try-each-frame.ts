/** Longer than a list of some thousand rows takes to be whole: it draws its first rows first. */
const growingTime = 3_000

/**
 * Does now, or in one of the next frames, what needs something that may not be drawn yet. `attempt` says whether it is
 * done; the returned function gives up, and so does whoever goes on to do something else.
 */
export function tryEachFrame(attempt: () => boolean, patience = growingTime) {
  const end = performance.now() + patience
  const ending = new AbortController()
  const giveUp = () => ending.abort()
  for (const type of ['pointerdown', 'wheel', 'keydown'])
    addEventListener(type, giveUp, { capture: true, passive: true, signal: ending.signal })

  function go() {
    if (ending.signal.aborted) return
    if (attempt() || performance.now() > end) giveUp()
    else requestAnimationFrame(go)
  }
  go()
  return giveUp
}
