import { useMemo, useState } from 'react'
import { groupLabel } from '#common/message-text/reference-groups.ts'
import type { ReferenceGroup } from '#common/records/references.ts'
import { app } from '#renderer/app/app.ts'
import { conversations } from '#renderer/conversations/conversations.ts'
import { t, useLocale } from '#renderer/data/texts.ts'
import { Dialog } from '#renderer/kit/dialog.tsx'
import { LibraryPlace } from './library-place.tsx'

/** The meetings or actions that one link of a message names, and the composer to ask about them. */
export function ReferenceGroupDialog({ group }: { group: ReferenceGroup }) {
  useLocale()
  const [query, setQuery] = useState('')
  const label = groupLabel(group)
  const rows = useMemo(() => ({ ids: group.ids, query }), [group, query])
  return (
    <Dialog
      title={label}
      className="reference-group-dialog"
      onClose={() => app().set({ referenceGroup: null })}
    >
      <h2>{label}</h2>
      <input
        className="text-input"
        aria-label={t('Search group')}
        placeholder={t('Search…')}
        value={query}
        onChange={({ currentTarget }) => setQuery(currentTarget.value)}
      />
      <LibraryPlace section={group.kind} group={rows} />
      <div ref={hostComposer} />
    </Dialog>
  )
}

/** The window's one composer moves in here while the dialog is open. */
function hostComposer(groupComposer: HTMLElement | null) {
  const { set } = conversations()
  set({ groupComposer })
  return () => set({ groupComposer: null })
}
