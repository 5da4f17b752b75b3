/** Copies a text so that each place pastes what fits it: a document takes the HTML, where there is one. */
export function copyFormatted(text: string, html?: string) {
  // Older versions of Firefox take plain text only.
  if (!html || !('ClipboardItem' in globalThis)) return navigator.clipboard.writeText(text)
  const blob = (form: string, type: string) => ({ [type]: new Blob([form], { type }) })
  return navigator.clipboard.write([
    new ClipboardItem({ ...blob(text, 'text/plain'), ...blob(html, 'text/html') }),
  ])
}
