declare global {
  interface Window {
    stopwatch: ReturnType<typeof installStopwatch>
  }
}

/** What has to be on the screen, and whether the longest task until then is asked for instead of the time. */
export type Goal = { selector: string; count: number; longest: boolean }

/** Runs in the measured page itself, before its own scripts, and measures the app and the bare page alike. */
export function installStopwatch() {
  const message = 'article.message'
  const messages = () => document.querySelectorAll(message)

  function until(isTrue: () => boolean) {
    return new Promise<void>((resolve) => {
      if (isTrue()) return resolve()
      const observer = new MutationObserver(() => {
        if (!isTrue()) return
        observer.disconnect()
        resolve()
      })
      observer.observe(document, { childList: true, subtree: true, attributeFilter: ['class'] })
    })
  }

  /** When what stands in the document now is on the screen. */
  function painted() {
    return new Promise<number>((resolve) => {
      requestAnimationFrame(() => {
        const { port1, port2 } = new MessageChannel()
        port1.onmessage = () => resolve(performance.now())
        port2.postMessage(null)
      })
    })
  }

  /** Until 50 messages, or so many of something else, are on the screen, none of which was there before. */
  async function timeOpening(open: () => unknown, { selector = message, count = 50 } = {}) {
    const shown = () => document.querySelectorAll(selector)
    const last = [...shown()].at(-1)
    const start = performance.now()
    open()
    await until(() => shown().length >= count && !last?.isConnected)
    return (await painted()) - start
  }

  /** How long the page answers nobody while the work goes on. */
  async function longestTask(work: () => Promise<unknown>) {
    const { port1, port2 } = new MessageChannel()
    let longest = 0
    let before = performance.now()
    port1.onmessage = () => {
      const now = performance.now()
      longest = Math.max(longest, now - before)
      before = now
      port2.postMessage(null)
    }
    port2.postMessage(null)
    await work()
    port1.close()
    return longest
  }

  /** How long it takes until so much is on the screen, or how long the page answers nobody until then. */
  function measureOpening(open: () => unknown, { selector, count, longest }: Goal) {
    const opening = () => timeOpening(open, { selector, count })
    return longest ? longestTask(opening) : opening()
  }

  /** Scrolls up until the transcript holds so many messages. */
  async function pageBack(count: number) {
    while (messages().length < count) {
      // Messages that arrive in the same frame take the transcript back to its end, so it may need a second push.
      document.querySelector('.message-scroll')?.scrollTo(0, 0)
      await painted()
    }
  }

  const stopwatch = {
    firstPaint: until(() => messages().length >= 50).then(painted),
    until,
    painted,
    timeOpening,
    measureOpening,
    longestTask,
    pageBack,
  }
  window.stopwatch = stopwatch
  return stopwatch
}
