/**
 * Draws repeatable numbers from one 32-bit state that each draw moves on, so the same seed gives
 * the same results only if the calls keep their order. A fraction from `next`, at least 0 and
 * below 1, feeds the other methods; `between` includes both its ends.
 */
export type Random = ReturnType<typeof createRandom>

/** Numbers that look random but are the same for the same seed. */
export function createRandom(seed: number) {
  let state = seed >>> 0
  function next() {
    state = (state + 0x6d2b79f5) >>> 0
    let mixed = Math.imul(state ^ (state >>> 15), state | 1)
    mixed ^= mixed + Math.imul(mixed ^ (mixed >>> 7), mixed | 61)
    return ((mixed ^ (mixed >>> 14)) >>> 0) / 2 ** 32
  }
  return {
    next,
    between: (least: number, most: number) => Math.floor(least + next() * (most - least + 1)),
    pick<Item>(items: readonly [Item, ...Item[]]) {
      return items[Math.floor(next() * items.length)] ?? items[0]
    },
    uuid() {
      const digits = Array.from({ length: 32 }, () => Math.floor(next() * 16).toString(16)).join('')
      return digits.replace(/^(.{8})(.{4}).(.{3}).(.{3})(.{12})$/, '$1-$2-4$3-a$4-$5')
    },
  }
}
