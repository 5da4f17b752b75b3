const wideParts = '.tableWrapper, pre'

/**
 * Marks each table and code among the messages that goes on beyond its edge. Only then does it fade out there: the fade
 * follows the scrolling, and each one costs time in every frame.
 */
export function followCutOff(messages: HTMLElement) {
  blocks.observe(messages)
  return () => {
    blocks.unobserve(messages)
    for (const part of messages.querySelectorAll(wideParts)) parts.unobserve(part)
  }
}

/** Whatever is new among the messages changes their height. */
const blocks = new ResizeObserver((entries) => {
  for (const { target } of entries) for (const part of target.querySelectorAll(wideParts)) parts.observe(part)
})

/** Code that is still being written grows by itself. */
const parts = new ResizeObserver((entries) => {
  // All are measured before one changes, so that the page is laid out once.
  const measured = entries.map(({ target }) => ({
    target,
    isCutOff: target.scrollWidth > target.clientWidth,
  }))
  for (const { target, isCutOff } of measured) target.toggleAttribute('data-cut-off', isCutOff)
})
