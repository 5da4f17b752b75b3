type Connection = {
  /** Somebody looks at it. */
  isActive: boolean
  isReady: boolean
  hasFailed: boolean
  isBusy: boolean
}

const longestSilence = 30_000
const longestPause = 30_000

/** Connects again when the connection fails or stays silent, after longer and longer pauses. */
export function createReconnectSchedule(reconnect: () => Promise<unknown>) {
  let connection: Connection = { isActive: false, isReady: false, hasFailed: false, isBusy: true }
  let attempt = 0
  let isSilent = false
  let isReconnecting = false
  let timer: ReturnType<typeof setTimeout> | undefined

  function plan() {
    clearTimeout(timer)
    const { isActive, isReady, hasFailed, isBusy } = connection
    if (isReady) attempt = 0
    if (!isActive || isReady || isBusy || isReconnecting) return
    if (hasFailed || isSilent) {
      timer = setTimeout(run, Math.min(1_000 * 2 ** Math.min(attempt, 5), longestPause))
    } else {
      timer = setTimeout(() => {
        isSilent = true
        plan()
      }, longestSilence)
    }
  }

  async function run() {
    attempt += 1
    isReconnecting = true
    await reconnect().catch(() => {})
    isReconnecting = false
    plan()
  }

  return {
    follow(next: Connection) {
      const isSame = Object.entries(next).every(
        ([name, value]) => connection[name as keyof Connection] === value,
      )
      if (isSame) return
      connection = next
      isSilent = false
      plan()
    },
    /** The phone is back in a network: what failed before tells nothing any more. */
    beginAnew() {
      attempt = 0
      plan()
    },
    end() {
      connection = { ...connection, isActive: false }
      clearTimeout(timer)
    },
  }
}
