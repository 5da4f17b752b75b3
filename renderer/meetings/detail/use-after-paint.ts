import { useEffect, useState } from 'react'

/** True once something has been painted under this key: what takes long to draw waits for it. */
export function useAfterPaint(key: string | undefined) {
  const [painted, setPainted] = useState<string>()
  useEffect(() => {
    if (key === undefined) return
    let frame = requestAnimationFrame(() => {
      frame = requestAnimationFrame(() => setPainted(key))
    })
    return () => cancelAnimationFrame(frame)
  }, [key])
  return key !== undefined && painted === key
}
