import { reducedMotion } from '#renderer/kit/reduced-motion.ts'

const room = 8

/** Brings a row between its page's bar and the composer, unless it stands there already. */
export function reveal(row: Element, isFar = false) {
  const page = row.closest('.column-page')
  if (!page) return row.scrollIntoView({ block: 'nearest' })
  const bar = page.querySelector(':scope > .column-bar')
  const composer = page.parentElement?.querySelector(':scope > .composer-wrap')
  const top = (bar ?? page).getBoundingClientRect()[bar ? 'bottom' : 'top']
  // Phones hide it until it is asked for.
  const end = composer?.clientHeight ? composer : undefined
  const bottom = end?.getBoundingClientRect().top ?? page.getBoundingClientRect().bottom
  const { top: rowTop, bottom: rowBottom, height } = row.getBoundingClientRect()
  if (rowTop >= top + room && rowBottom <= bottom - room) return
  page.scrollBy({
    top: rowTop - top - (bottom - top - height) / 2,
    behavior: isFar || reducedMotion.matches ? 'instant' : 'smooth',
  })
}
