import { toast } from 'sonner'
import { t } from '#renderer/data/texts.ts'
import { hasUnsavedDraft, openDraft, resetDraft, watchDraft } from '#renderer/kit/editors/inline-drafts.ts'
import { closeMeeting } from '../navigation.ts'
import { draftKey } from './draft-key.ts'
import { downloadTab } from './tab-content.ts'

const timeToDecide = 60_000

/** Tells whoever has a meeting open that it was deleted elsewhere, and lets them keep what stood in its notes. */
export async function leaveDeletedMeeting(id: string) {
  closeMeeting()
  const key = draftKey({ id }, 'notes')
  // Words that stand nowhere else are offered until their user decides.
  const duration = hasUnsavedDraft(key) ? Number.POSITIVE_INFINITY : timeToDecide
  const draft = openDraft(key, '')
  const notes = draft.state.text
  const { text: title } = openDraft(draftKey({ id }, 'title'), '').state
  const download = {
    label: t('Download {{v0}}', { v0: t('Notes') }),
    onClick: () => downloadTab({ id, title, notes }, 'notes', t('Meeting')),
  }
  const keep = notes ? { action: download, duration } : {}
  toast.error(t('This meeting is no longer available.'), { id: `deleted:${id}`, ...keep })
  // That the last words can't be saved any more is no other news.
  const unwatch = watchDraft(draft, () => {})
  await draft.flight
  resetDraft(draft, notes)
  unwatch()
}
