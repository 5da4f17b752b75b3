const longest = 140

/** Cuts a message for a notice: one line of at most 140 characters that ends between two characters as people see them. */
export function notificationPreview(body: string) {
  const line = body.replace(/\s+/g, ' ').trim()
  if (line.length <= longest) return line
  let end = 0
  for (const { index, segment } of new Intl.Segmenter().segment(line)) {
    if (index + segment.length >= longest) break
    end = index + segment.length
  }
  return `${line.slice(0, end).trimEnd()}…`
}
