import { isPhoneLayout } from '#renderer/data/platform.ts'
import { reducedMotion } from '#renderer/kit/reduced-motion.ts'

const edgeOf = (element: Element | null | undefined, edge: 'top' | 'bottom') =>
  element?.getBoundingClientRect()[edge]

/**
 * The passage being played, and the part of the page where it can be read: below what stays at the top, above what lies
 * over the end.
 */
export function findVisibleBand(playback: Element) {
  const fragment = playback.querySelector('.transcript-fragment.current')
  const library = playback.closest('.meeting-library')
  if (!fragment || !library) return undefined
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
  return { library, fragment: fragment.getBoundingClientRect(), top, bottom: Math.min(...ends) - 16 }
}

/** Whether the passage being played lies wholly above or below what can be read. */
export function isOutOfSight(playback: Element) {
  const band = findVisibleBand(playback)
  return band !== undefined && (band.fragment.bottom <= band.top || band.fragment.top >= band.bottom)
}

/** Brings the passage being played into sight, with a third of the free room above it. */
export function scrollToPassage(playback: Element) {
  const band = findVisibleBand(playback)
  if (!band) return
  const { library, fragment, top, bottom } = band
  library.scrollBy({
    top: fragment.top - top - Math.max(0, (bottom - top - fragment.height) / 3),
    behavior: reducedMotion.matches ? 'instant' : 'smooth',
  })
}
