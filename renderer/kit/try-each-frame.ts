/** Longer than a list of some thousand rows takes to be whole: it draws its first rows first. */
export const growingTime = 3_000

/**
 * Does now, or in one of the next frames, what needs something that may not be drawn yet. `attempt` says whether it is
 * done; the returned function gives up.
 */
export function tryEachFrame(attempt: () => boolean, patience = growingTime) {
  const end = performance.now() + patience
  let frame = 0
  function go() {
    if (!attempt() && performance.now() < end) frame = requestAnimationFrame(go)
  }
  go()
  return () => cancelAnimationFrame(frame)
}
