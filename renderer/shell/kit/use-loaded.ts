import { useEffect, useEffectEvent, useState } from 'react'

/**
 * What another file brings, fetched once it is needed; nothing until it is there. Unlike a suspended component it then
 * shows at once.
 */
export function useLoaded<Loaded extends object>(
  load: () => Promise<Loaded>,
  isNeeded: boolean,
  onError: (error: unknown) => void,
) {
  const [loaded, setLoaded] = useState<Loaded>()
  const start = useEffectEvent(() => void load().then(setLoaded).catch(onError))
  useEffect(() => {
    if (isNeeded) start()
  }, [isNeeded])
  return loaded
}
