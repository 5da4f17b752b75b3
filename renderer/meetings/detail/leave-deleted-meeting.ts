import { toast } from 'sonner'
import { t } from '#renderer/data/texts.ts'
import { openDraft, resetDraft, watchDraft } from '#renderer/kit/editors/inline-drafts.ts'
import { closeMeeting } from '../navigation.ts'
import { draftKey } from './draft-key.ts'
import { downloadTab } from './tab-content.ts'

const timeToDecide = 60_000

/** Tells whoever has a meeting open that it was deleted elsewhere, and lets them keep what stood in its notes. */
export async function leaveDeletedMeeting(id: string) {
  closeMeeting()
  const draft = openDraft(draftKey({ id }, 'notes'), '')
  const notes = draft.state.text
  const { text: title } = openDraft(draftKey({ id }, 'title'), '').state
  const download = {
    label: t('Download {{v0}}', { v0: t('Notes') }),
    onClick: () => downloadTab({ id, title, notes }, 'notes', t('Meeting')),
  }
  const keep = notes ? { action: download, duration: timeToDecide } : {}
  toast.error(t('This meeting is no longer available.'), { id: `deleted:${id}`, ...keep })
  // That the last words can't be saved any more is no other news.
  const unwatch = watchDraft(draft, () => {})
  await draft.flight
  resetDraft(draft, notes)
  unwatch()
}
