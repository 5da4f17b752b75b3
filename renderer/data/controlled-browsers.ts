/** The bots' browsers that some page of this device controls, so that none stays taken when its page ends. */
export function controlledBrowsers(owner: string) {
  const key = `tandelo:controlled-browsers:${owner}`
  const lockName = (bot: string) => `${key}:${bot}`
  /** A page that lives holds a lock for each browser it controls. */
  const unlocks = new Map<string, () => void>()

  function read(): string[] {
    try {
      const stored: unknown = JSON.parse(localStorage.getItem(key) ?? '[]')
      return Array.isArray(stored) ? stored.map(String) : []
    } catch {
      return []
    }
  }

  function write(bots: Iterable<string>) {
    try {
      const all = [...new Set(bots)]
      if (all.length > 0) localStorage.setItem(key, JSON.stringify(all))
      else localStorage.removeItem(key)
    } catch {
      // Blocked or full: only this page knows of it then.
    }
  }

  function unlock(bot: string) {
    unlocks.get(bot)?.()
    unlocks.delete(bot)
  }

  return {
    keep(bot: string) {
      write([...read(), bot])
      if (unlocks.has(bot)) return
      const { promise, resolve } = Promise.withResolvers<void>()
      unlocks.set(bot, resolve)
      navigator.locks.request(lockName(bot), { mode: 'shared' }, () => promise).catch(() => {})
    },
    forget(bot: string) {
      write(read().filter((known) => known !== bot))
      unlock(bot)
    },
    /** Those whose page has ended without giving them back. */
    async abandoned() {
      const known = read()
      if (known.length === 0) return []
      const { held = [] } = await navigator.locks.query()
      return known.filter((bot) => !held.some(({ name }) => name === lockName(bot)))
    },
    /** This page controls none any more, whatever is still to be given back. */
    end() {
      for (const bot of unlocks.keys()) unlock(bot)
    },
  }
}

export type ControlledBrowsers = ReturnType<typeof controlledBrowsers>
