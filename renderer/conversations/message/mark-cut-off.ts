/**
 * A `ref` that marks a table or code while it goes on beyond its edge. Only then does it fade out there: the fade
 * follows the scrolling, and in a long conversation each one costs time in every frame.
 */
export function markCutOff(element: HTMLElement | null) {
  if (!element) return
  sizes.observe(element)
  return () => sizes.unobserve(element)
}

const sizes = new ResizeObserver((entries) => {
  // All are measured before one changes, so that the page is laid out once.
  const measured = entries.map(({ target }) => ({
    target,
    isCutOff: target.scrollWidth > target.clientWidth,
  }))
  for (const { target, isCutOff } of measured) target.toggleAttribute('data-cut-off', isCutOff)
})
