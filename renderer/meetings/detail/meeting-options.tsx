import { Ellipsis, Trash2 } from 'lucide-react'
import { useState } from 'react'
import type { Meeting } from '#common/records/meeting.ts'
import { app } from '#renderer/app/app.ts'
import { t, useLocale } from '#renderer/data/texts.ts'
import { ContextMenu, type MenuAnchor } from '#renderer/kit/context-menu.tsx'
import { IconButton } from '#renderer/kit/icon-button.tsx'
import { meetings } from '../meetings.ts'

/** What can be done with a whole meeting. */
export function MeetingOptions({ meeting }: { meeting: Meeting }) {
  useLocale()
  const [anchor, setAnchor] = useState<MenuAnchor>()

  function open(opener: HTMLElement) {
    const { right, bottom } = opener.getBoundingClientRect()
    setAnchor({ x: right - 160, y: bottom + 4, opener })
  }

  function remove() {
    const { changes, removal } = meetings()
    // The meeting leaves the screen at once; a refusal brings it back into the list.
    removal(meeting, changes.settled).catch(app().fail)
  }

  return (
    <div className="meeting-options">
      <IconButton
        title={t('Meeting options')}
        aria-haspopup="menu"
        aria-expanded={anchor !== undefined}
        onClick={({ currentTarget }) => (anchor ? setAnchor(undefined) : open(currentTarget))}
        onKeyDown={(event) => {
          if (event.key !== 'ArrowDown') return
          event.preventDefault()
          open(event.currentTarget)
        }}
      >
        <Ellipsis aria-hidden />
      </IconButton>
      {anchor && (
        <ContextMenu label={t('Meeting options')} anchor={anchor} onClose={() => setAnchor(undefined)}>
          <button type="button" role="menuitem" className="danger" onClick={remove}>
            <Trash2 aria-hidden />
            {t('Delete')}
          </button>
        </ContextMenu>
      )}
    </div>
  )
}
