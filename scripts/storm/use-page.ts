import { setTimeout as wait } from 'node:timers/promises'
import type { Page } from 'playwright-core'
import type { StormPage } from './page.ts'

/** Calls the page, which may still be loading. */
export function call<Name extends keyof StormPage>(
  tab: Page,
  name: Name,
  ...given: Parameters<StormPage[Name]>
) {
  return tab.evaluate(
    async ([name, given]) => {
      while (!window.storm) await new Promise((resolve) => setTimeout(resolve, 5))
      const work = window.storm[name] as (...values: unknown[]) => unknown
      return work(...given)
    },
    [name, given] as const,
  ) as Promise<Awaited<ReturnType<StormPage[Name]>>>
}

/** Repeats what a reload or the service interrupted, as its user would who sees that it did not happen. */
export async function insist(tab: Page, work: () => Promise<unknown>, isDone = async () => false) {
  for (;;) {
    try {
      return await work()
    } catch (error) {
      if (!tab.context().browser()?.isConnected()) throw error
      await wait(50)
      if (await isDone().catch(() => false)) return
    }
  }
}
