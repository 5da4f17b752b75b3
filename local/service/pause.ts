import { setTimeout as wait } from 'node:timers/promises'
import type { ServiceContext } from './context.ts'

/** Takes as long as people would see it take; a test's own pace holds. Ends with an error when `over` does. */
export async function pause(
  { botPace = 1, holdBot }: Pick<ServiceContext, 'botPace' | 'holdBot'>,
  milliseconds: number,
  over: AbortSignal,
) {
  if (holdBot) await holdBot(over)
  else if (botPace > 0) await wait(milliseconds * botPace, undefined, { signal: over })
  over.throwIfAborted()
}
