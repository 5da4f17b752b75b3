import keywords from 'emojilib'
import emoji from 'unicode-emoji-json/data-by-emoji.json'

export type EmojiItem = {
  emoji: string
  /** Lower case. */
  name: string
  /** All that a search finds it by, in lower case. */
  searchText: string
  /** Items of one group stand together. */
  group: string
}

/** All emoji in their usual order. Large: import it only with the picker. */
export const emojiCatalogue: readonly EmojiItem[] = Object.entries(emoji).map(([emoji, { name, group }]) => ({
  emoji,
  group,
  name: name.toLowerCase(),
  searchText: [emoji, name, ...(keywords[emoji] ?? [])].join(' ').replaceAll('_', ' ').toLowerCase(),
}))
