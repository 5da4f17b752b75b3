import { useEffect, useState } from 'react'

const usualTime = 5_000

/** What the cover says while there is nothing to see; it begins anew with each connection. */
export function useConnectingLabel(isConnecting: boolean) {
  const [isSlow, setSlow] = useState(false)
  // biome-ignore lint/correctness/useExhaustiveDependencies: each change of it starts over.
  useEffect(() => {
    setSlow(false)
    const timer = setTimeout(() => setSlow(true), usualTime)
    return () => clearTimeout(timer)
  }, [isConnecting])
  return isConnecting && isSlow ? 'May take a few seconds…' : 'Connecting…'
}
