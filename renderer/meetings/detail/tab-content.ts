/*
 * Turns the notes or the transcript of a meeting into text and saves it as a Markdown file through
 * a temporary link.
 */
import type { Meeting } from '#common/records/meeting.ts'
import { clockText } from '#renderer/kit/dates.ts'

export const tabs = ['notes', 'transcript'] as const
export type Tab = (typeof tabs)[number]

/** What a tab shows, as text. */
export function tabText({ notes, transcript, utterances }: Meeting, tab: Tab) {
  if (tab === 'notes') return notes ?? ''
  const spoken = utterances?.map(({ speaker, start, text }) => `${speaker} (${clockText(start)})\n${text}`)
  // A stored transcript comes before the utterances; an empty one gives way to them.
  return transcript || (spoken?.join('\n\n') ?? '')
}

/** Saves what a tab shows as a file of its own. */
export function downloadTab(meeting: Meeting, tab: Tab, fallbackTitle: string) {
  const address = URL.createObjectURL(
    new Blob([tabText(meeting, tab)], { type: 'text/markdown;charset=utf-8' }),
  )
  const link = document.createElement('a')
  link.href = address
  link.download = `${meeting.title || fallbackTitle} - ${tab}.md`
  link.click()
  // The click only starts the download, so the address must outlive it for a moment.
  setTimeout(() => URL.revokeObjectURL(address), 1_000)
}
