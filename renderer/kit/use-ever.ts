import { useState } from 'react'

/** Whether it has been true in any render so far. */
export function useEver(isTrue: boolean) {
  const [wasTrue, setWasTrue] = useState(isTrue)
  if (isTrue && !wasTrue) setWasTrue(true)
  return wasTrue || isTrue
}
