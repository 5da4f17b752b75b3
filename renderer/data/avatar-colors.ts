import type { Person } from '#common/records/person.ts'

// Stored bots name these colours and people are given theirs by position: neither values nor order may change.
export const AVATAR_PALETTE = [
  ['#a68bfa', '#a6c9f9', '#60a886', '#d58989', '#d8b47c', '#7cbdb5', '#cf91ce', '#8fa3dc'],
  ['#b0bc78', '#dc9e7e', '#79b9cf', '#b695c4', '#83ba9a', '#c983a4', '#c9be8b', '#849fb6'],
  ['#aa9ace', '#98b7ac', '#bd987f', '#c6a0b1', '#93b681', '#b1b5d0', '#bdab69', '#8babae'],
].flat()

const defaultColor = '#a68bfa'

/** What each theme's avatar tints are mixed over; `--color-avatar-surface` holds the same two colours. */
export const AVATAR_SURFACES = { light: '#f7f7f7', dark: '#121212' }

function isColor(color: string | undefined): color is string {
  return color !== undefined && /^#[\da-f]{6}$/i.test(color)
}

/** A bot's own colour, or the usual one when it has none that counts. */
export function avatarColors(color?: string) {
  return { background: isColor(color) ? color : defaultColor }
}

/** The colours of a bot's avatar as fixed values, for pictures that are drawn outside the page's style. */
export function botAvatarColors(color: string | undefined, surface: string) {
  const foreground = avatarColors(color).background
  const channels = [1, 3, 5].map((start) => {
    const [tint, ground] = [foreground, surface].map((text) =>
      Number.parseInt(text.slice(start, start + 2), 16),
    )
    return Math.round(0.2 * (tint ?? 0) + 0.8 * (ground ?? 0))
  })
  return {
    foreground,
    background: `#${channels.map((channel) => channel.toString(16).padStart(2, '0')).join('')}`,
  }
}

/** A person keeps their colour on every screen and device: their own, or one that their id always leads to. */
export function personAvatarColor(person: Pick<Person, 'id' | 'color'> | undefined, name: string) {
  if (isColor(person?.color)) return person.color
  let hash = 0
  for (const character of person?.id || name.trim().toLowerCase()) {
    hash = (Math.imul(hash, 31) + (character.codePointAt(0) ?? 0)) >>> 0
  }
  return AVATAR_PALETTE[hash % AVATAR_PALETTE.length] ?? defaultColor
}
