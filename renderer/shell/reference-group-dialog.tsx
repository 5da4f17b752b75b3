import { groupLabel } from '#common/message-text/reference-groups.ts'
import type { ReferenceGroup } from '#common/records/references.ts'
import { useApp } from '#renderer/app/use-app.ts'
import { t, useLocale } from '#renderer/data/texts.ts'
import { Dialog } from '#renderer/kit/dialog.tsx'
import { app } from '#renderer/shell/app.ts'
import { LibraryPlace } from './library-place.tsx'

/** The meetings or actions that one link of a message names, and the composer to ask about them. */
export function ReferenceGroupDialog({ group }: { group: ReferenceGroup }) {
  useLocale()
  const query = useApp(({ groupQuery }) => groupQuery)
  const label = groupLabel(group)
  return (
    <Dialog
      title={label}
      className="reference-group-dialog"
      onClose={() => app.set({ referenceGroup: null, picker: null })}
    >
      <h2>{label}</h2>
      <input
        className="text-input"
        aria-label={t('Search group')}
        placeholder={t('Search…')}
        value={query}
        onChange={({ currentTarget }) => app.set({ groupQuery: currentTarget.value })}
      />
      <LibraryPlace section={group.kind} />
      <div ref={hostComposer} className="group-composer-host" />
    </Dialog>
  )
}

/** The window's one composer moves in here while the dialog is open. */
function hostComposer(groupComposer: HTMLElement | null) {
  app.set({ groupComposer })
  return () => app.set({ groupComposer: null })
}
