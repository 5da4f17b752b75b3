/** Runs at most `count` pieces of work at once; the others follow in order. */
export function createSlots(count: number) {
  let free = count
  const waiting: (() => void)[] = []
  return async <Result>(work: () => Promise<Result>) => {
    if (free > 0) free -= 1
    else await new Promise<void>((start) => waiting.push(start))
    try {
      return await work()
    } finally {
      const next = waiting.shift()
      if (next) next()
      else free += 1
    }
  }
}
