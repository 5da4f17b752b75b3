const widest = { width: 2, height: 1 }
const tallest = { width: 280, height: 380 }
const unknown = { width: 240, height: 300 }

/** The box that a photo fills in a phone's chat: as large as fits, with the ends of very long ones cut off. */
export function chatImageSize(width: number, height: number) {
  if (!(width > 0 && height > 0 && Number.isFinite(width) && Number.isFinite(height))) {
    return chatImageSize(unknown.width, unknown.height)
  }
  const most = height > width ? tallest : { width: 320, height: 260 }
  const shownWidth = Math.min(width, (height * widest.width) / widest.height)
  const shownHeight = Math.min(height, (width * tallest.height) / tallest.width)
  const scale = Math.min(1, most.width / shownWidth, most.height / shownHeight)
  return { width: shownWidth * scale, height: shownHeight * scale }
}
