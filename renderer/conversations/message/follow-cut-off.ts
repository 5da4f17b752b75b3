/**
 * Marks each table and code among the messages that goes on beyond its edge. Only then does it fade out there: the fade
 * follows the scrolling, and each one costs time in every frame.
 */
export function followCutOff(messages: HTMLElement) {
  sizes.observe(messages)
  return () => sizes.unobserve(messages)
}

const sizes = new ResizeObserver((entries) => {
  const wide = entries.flatMap(({ target }) => [...target.querySelectorAll('.tableWrapper, pre')])
  // All are measured before one changes, so that the page is laid out once.
  const measured = wide.map((element) => ({ element, isCutOff: element.scrollWidth > element.clientWidth }))
  for (const { element, isCutOff } of measured) element.toggleAttribute('data-cut-off', isCutOff)
})
