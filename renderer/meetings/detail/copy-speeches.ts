import type { ClipboardEvent } from 'react'

/** Copies what was selected of several speeches like a whole transcript. The browser leaves out names that are fields. */
export function copySpeeches(event: ClipboardEvent) {
  const selection = getSelection()
  if (!selection?.rangeCount) return
  const speeches = selection.getRangeAt(0).cloneContents().querySelectorAll('.transcript-block')
  if (speeches.length < 2) return
  event.clipboardData.setData('text/plain', [...speeches].map(speechText).join('\n\n'))
  event.preventDefault()
}

function speechText(speech: Element) {
  for (const lineBreak of speech.querySelectorAll('br')) lineBreak.replaceWith('\n')
  const textOf = (part: string) => speech.querySelector(part)?.textContent ?? ''
  const speaker = speech.querySelector('input')?.value ?? textOf('.attendee-name')
  const heading = speaker && `${speaker} (${textOf('.timestamp')})\n`
  return heading + textOf('.spoken').trim()
}
