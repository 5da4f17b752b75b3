/** A browser's own timers reach 25 days; what is set further fires at once. */
const longestTimer = 2 ** 31 - 1

/** Does `work` at a moment, however far away, unless the returned function is called before. */
export function callAt(moment: number, work: () => void) {
  let timer: ReturnType<typeof setTimeout>
  function wait() {
    const left = moment - Date.now()
    timer = setTimeout(left > longestTimer ? wait : work, Math.min(Math.max(0, left), longestTimer))
  }
  wait()
  return () => clearTimeout(timer)
}
