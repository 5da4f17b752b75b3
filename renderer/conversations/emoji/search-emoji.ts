import type { EmojiItem } from './emoji-catalogue.ts'

/** The items that have every word of the search; one that is called exactly so comes first. */
export function searchEmoji(items: readonly EmojiItem[], search: string) {
  const query = search.toLowerCase().replaceAll('_', ' ').trim()
  if (!query) return items
  const words = query.split(/\s+/)
  const found = items.filter(({ searchText }) => words.every((word) => searchText.includes(word)))
  const isExact = ({ name, emoji }: EmojiItem) => name === query || emoji === query
  return [...found.filter(isExact), ...found.filter((item) => !isExact(item))]
}
