const looks = [
  'background-color',
  'color',
  'font-size',
  'font-family',
  'line-height',
  'padding',
  'border-radius',
  'border',
  'box-sizing',
]

/** A picture of a message's bubble that looks the same outside the transcript and can't be used. */
export function copyBubble(bubble: HTMLElement) {
  const copy = bubble.cloneNode(true) as HTMLElement
  const style = getComputedStyle(bubble)
  for (const property of looks) copy.style.setProperty(property, style.getPropertyValue(property))
  for (const element of [copy, ...copy.querySelectorAll('[id]')]) element.removeAttribute('id')
  delete copy.dataset.lifted
  copy.inert = true
  // Rules for what is inside a message go by the message's classes.
  const message = document.createElement('div')
  message.className = bubble.closest('.message')?.className ?? ''
  message.append(copy)
  return message
}

/** Where a bubble is when no finger presses it smaller. */
export function restingBounds(bubble: HTMLElement) {
  const { x, y, width, height } = bubble.getBoundingClientRect()
  const { offsetWidth, offsetHeight } = bubble
  return {
    x: x + (width - offsetWidth) / 2,
    y: y + (height - offsetHeight) / 2,
    width: offsetWidth,
    height: offsetHeight,
  }
}
