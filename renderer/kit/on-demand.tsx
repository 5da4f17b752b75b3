import { type ReactNode, useEffect, useState } from 'react'
import { ErrorBoundary } from './error-boundary.tsx'

type CodeOnDemand<Code> = { fetch: () => Promise<Code>; getFetched: () => Code | undefined }

/** Code that is fetched with its first use, by `OnDemand` or, ahead of it, by `fetch`. */
export function codeOnDemand<Code extends object>(load: () => Promise<Code>): CodeOnDemand<Code> {
  let fetched: Code | undefined
  return {
    fetch: async () => {
      fetched ??= await load()
      return fetched
    },
    getFetched: () => fetched,
  }
}

/** In milliseconds, from when a screen shows until what may follow it is fetched. */
const restAfterScreen = 2_000

/** Fetches ahead what the user will probably need next, once the present screen has all of its own. */
export function useSoon(code: { fetch: () => Promise<unknown> }, isWanted = true) {
  useEffect(() => {
    if (!isWanted) return
    // Where it is used, a failure is told and tried again.
    const timer = setTimeout(() => code.fetch().catch(() => {}), restAfterScreen)
    return () => clearTimeout(timer)
  }, [code, isWanted])
}

type OnDemandProps<Code> = {
  code: CodeOnDemand<Code>
  /** Stands here until the code has come. */
  waiting?: ReactNode
  /** Out of what lies over the page, if its code can't be fetched. */
  wayOut?: ReactNode
  children: (code: Code) => ReactNode
}

/**
 * A part of the page whose code is fetched on demand. Unlike a suspended component it shows as soon as the code is
 * there. Where that can't be fetched, the user is told and can try again.
 */
export function OnDemand<Code>({ wayOut, ...props }: OnDemandProps<Code>) {
  return (
    <ErrorBoundary wayOut={wayOut}>
      <Part {...props} />
    </ErrorBoundary>
  )
}

function Part<Code>({ code, waiting, children }: Omit<OnDemandProps<Code>, 'wayOut'>) {
  const [outcome, setOutcome] = useState<{ error?: unknown }>({})
  const fetched = code.getFetched()
  const isMissing = !fetched
  useEffect(() => {
    if (!isMissing) return
    code.fetch().then(
      () => setOutcome({}),
      (error: unknown) => setOutcome({ error }),
    )
  }, [code, isMissing])
  if ('error' in outcome) throw outcome.error
  return fetched ? children(fetched) : waiting
}
