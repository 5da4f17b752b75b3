import { isPhoneLayout } from '#renderer/data/platform.ts'
import { reducedMotion } from '#renderer/kit/reduced-motion.ts'

const edgeOf = (element: Element | null | undefined, edge: 'top' | 'bottom') =>
  element?.getBoundingClientRect()[edge]

export const findPlayedPassage = (playback: Element) => playback.querySelector('.transcript-fragment.current')

/**
 * Where a passage stands, and the part of the page where it can be read: below what stays at the top, above what lies
 * over the end.
 */
function findVisibleBand(passage: Element | null) {
  const playback = passage?.closest('.meeting-playback')
  const library = playback?.closest('.meeting-library')
  if (!passage || !playback || !library) return undefined
  const { top: libraryTop, bottom: libraryBottom } = library.getBoundingClientRect()
  const isPhone = isPhoneLayout()
  const searchEnd = edgeOf(playback.querySelector('.transcript-search'), 'bottom') ?? libraryTop
  const composer = library.parentElement?.querySelector(':scope > .composer-wrap')
  const composerTop = composer?.clientHeight ? edgeOf(composer, 'top') : undefined
  const ends = [libraryBottom, composerTop ?? libraryBottom]
  let top = Math.max(libraryTop + 56, searchEnd) + 28
  if (isPhone) {
    const spacing = Number.parseFloat(getComputedStyle(library).paddingTop) || 60
    const playerEnd = edgeOf(playback.querySelector('.meeting-player'), 'bottom') ?? libraryTop
    top = Math.max(libraryTop + spacing, searchEnd, playerEnd) + 16
    ends.push(edgeOf(document.querySelector('.mobile-dock'), 'top') ?? libraryBottom)
  }
  return { library, fragment: passage.getBoundingClientRect(), top, bottom: Math.min(...ends) - 16 }
}

/** Whether the passage being played lies wholly above or below what can be read. */
export function isOutOfSight(playback: Element) {
  const band = findVisibleBand(findPlayedPassage(playback))
  return band !== undefined && (band.fragment.bottom <= band.top || band.fragment.top >= band.bottom)
}

/** In how many frames all around a passage that comes on screen surely has its true height. */
export const settlingFrames = 10

/**
 * Brings a passage into sight, with a third of the free room above it. What was never on screen has a guessed height, so a
 * long way is jumped, and measured again for some frames: a slow scroll would end far beside the passage.
 */
export function scrollToPassage(passage: Element | null, frames = 0) {
  const band = findVisibleBand(passage)
  if (!band) return
  const { library, fragment, top, bottom } = band
  const way = fragment.top - top - Math.max(0, (bottom - top - fragment.height) / 3)
  const left = Math.abs(way) > 2 * library.clientHeight ? settlingFrames : frames
  library.scrollBy({ top: way, behavior: left || reducedMotion.matches ? 'instant' : 'smooth' })
  if (left) requestAnimationFrame(() => scrollToPassage(passage, left - 1))
}
