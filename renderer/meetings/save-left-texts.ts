import { library } from '#renderer/data/library.ts'
import { keysLeft } from '#renderer/kit/editors/drafts-on-device.ts'
import { saveLeftDraft } from '#renderer/kit/editors/inline-drafts.ts'
import type { Meetings } from './meetings.ts'

/** Saves the titles and notes that were still being written when a page went: their meeting may not be opened for long. */
export function saveLeftTexts({ app, changes }: Pick<Meetings, 'app' | 'changes'>) {
  if (!app.account.id) return
  const beginning = library.meeting('').key
  for (const key of keysLeft(beginning)) {
    const [id = '', field] = key.slice(beginning.length).split(':')
    const save = { title: changes.saveTitle, notes: changes.saveNotes }[field ?? '']
    if (save) void saveLeftDraft(key, (text, replaced) => save({ id }, text, replaced))
  }
}
