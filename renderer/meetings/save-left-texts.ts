import { library } from '#renderer/data/library.ts'
import { keysLeft } from '#renderer/kit/editors/drafts-on-device.ts'
import { saveLeftDraft } from '#renderer/kit/editors/inline-drafts.ts'
import type { Meetings } from './meetings.ts'

/** Saves what was still being written of meetings and actions when a page went: it may not be opened again for long. */
export function saveLeftTexts({ app, changes, actions }: Pick<Meetings, 'app' | 'changes' | 'actions'>) {
  if (!app.account.id) return
  const beginning = library.meeting('').key
  for (const key of keysLeft(beginning)) {
    const [id = '', field] = key.slice(beginning.length).split(':')
    const save = { title: changes.saveTitle, notes: changes.saveNotes }[field ?? '']
    if (save) void saveLeftDraft(key, (text, replaced) => save({ id }, text, replaced))
  }
  const { key: list } = library.actions
  for (const key of keysLeft(`${list}:`)) {
    const [id = '', name] = key.slice(list.length + 1).split(':')
    const field = (['content', 'description', 'due_date'] as const).find((field) => field === name)
    if (field) void saveLeftDraft(key, (text, replaced) => actions.saveLeftText(id, field, text, replaced))
  }
}
