const looks = [
  'background-color',
  'color',
  'font-size',
  'font-family',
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
  // As a factor: smaller text inside has lines of its own height.
  copy.style.lineHeight = `${Number.parseFloat(style.lineHeight) / Number.parseFloat(style.fontSize)}`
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
  const pressed = bubble.getBoundingClientRect()
  // To the fraction: text that gets a little less room may need another line.
  const style = getComputedStyle(bubble)
  const [width, height] = [Number.parseFloat(style.width), Number.parseFloat(style.height)]
  return {
    x: pressed.x + (pressed.width - width) / 2,
    y: pressed.y + (pressed.height - height) / 2,
    width,
    height,
  }
}
