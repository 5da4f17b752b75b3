/*
 * Offers a menu for a whole meeting, with deletion as its one entry. A single open state is shared
 * by the button, the arrow key, presses outside and the menu's own closing. Deleting hands the
 * meeting over to the shared removal and doesn't wait for it here.
 */
import { Ellipsis, Trash2 } from 'lucide-react'
import { useRef, useState } from 'react'
import type { Meeting } from '#common/records/meeting.ts'
import { app } from '#renderer/app/app.ts'
import { t, useLocale } from '#renderer/data/texts.ts'
import { IconButton } from '#renderer/kit/icon-button.tsx'
import { Menu } from '#renderer/kit/menu.tsx'
import { useOutsidePress } from '#renderer/kit/use-outside-press.ts'
import { meetings } from '../meetings.ts'

/** What can be done with a whole meeting. */
export function MeetingOptions({ meeting }: { meeting: Meeting }) {
  useLocale()
  const [isOpen, setOpen] = useState(false)
  // Wraps both button and menu, so a press on either isn't one outside. The button then toggles
  // the state by itself.
  const root = useRef<HTMLDivElement>(null)
  const opener = useRef<HTMLButtonElement>(null)
  const close = () => setOpen(false)
  useOutsidePress([root], close, isOpen)

  // Sets no state here after the removal, which may end when this menu is long gone. A failure
  // goes to the app, not to this component.
  function remove() {
    const { changes, removal } = meetings()
    // The meeting leaves the screen at once; a refusal brings it back into the list.
    removal(meeting, changes.settled).catch(app().fail)
  }

  return (
    <div ref={root} className="meeting-options">
      <IconButton
        ref={opener}
        title={t('Meeting options')}
        aria-haspopup="menu"
        aria-expanded={isOpen}
        onClick={() => setOpen(!isOpen)}
        onKeyDown={(event) => {
          // Other keys keep their usual effect, so Enter and Space still reach the button as a
          // click.
          if (event.key !== 'ArrowDown') return
          event.preventDefault()
          // Sets the state to open instead of toggling it, so the key never closes an open menu.
          setOpen(true)
        }}
      >
        <Ellipsis aria-hidden />
      </IconButton>
      {isOpen && (
        <Menu opener={opener} aria-label={t('Meeting options')} onClose={close}>
          <button type="button" role="menuitem" className="danger" onClick={remove}>
            <Trash2 aria-hidden />
            {t('Delete')}
          </button>
        </Menu>
      )}
    </div>
  )
}
