import { deviceMemory } from './device-memory.ts'

/** The bots' browsers that some page of this device controls, so that none stays taken when its page ends. */
export function controlledBrowsers(owner: string) {
  const key = `tandelo:controlled-browsers:${owner}`
  const memory = deviceMemory<unknown>(key)
  const lockName = (bot: string) => `${key}:${bot}`
  /** A page that lives holds a lock for each browser it controls. */
  const unlocks = new Map<string, () => void>()

  function read() {
    const stored = memory.read()
    return Array.isArray(stored) ? stored.map(String) : []
  }

  function write(bots: string[]) {
    if (bots.length > 0) memory.write([...new Set(bots)])
    else memory.forget()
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
