/*
 * Shows a small panel whose app button passes drags on to the bridge instead of letting the
 * browser handle them. The bridge reports motion, which sets or clears the `still` class, and in
 * return gets drag, reveal and close calls from the mouse, the keyboard and the close button.
 * `audio` changes nothing but the wording of the instruction.
 */
import { ArrowUp, X } from 'lucide-react'
import { useEffect, useState } from 'react'
import appIcon from '#assets/icon.svg'
import type { PermissionGuideBridge } from '#bridge/contract.ts'
import { t } from '#renderer/data/texts.ts'
import { IconButton } from '#renderer/kit/icon-button.tsx'
import { Grip } from '../grip.tsx'
import '../floating.css'
import './permission-guide.css'

/** Lies over the system's settings and shows how the app gets into the list above it. */
export function PermissionGuide({ bridge, audio }: { bridge: PermissionGuideBridge; audio: boolean }) {
  const [isStill, setStill] = useState(false)

  useEffect(() => {
    bridge.onMotion(setStill)
    const closeOnEscape = ({ key }: KeyboardEvent) => key === 'Escape' && bridge.close()
    // Listens on the window, so Escape works wherever the focus is; the clean-up needs this same
    // function to remove it.
    addEventListener('keydown', closeOnEscape)
    return () => removeEventListener('keydown', closeOnEscape)
  }, [bridge])

  return (
    <main className={`permission-guide floating ${isStill ? 'still' : ''}`}>
      <p className="instruction">
        <ArrowUp aria-hidden />
        {audio
          ? t('Enable Tandelo in the system audio list above.')
          : t('Add Tandelo to the list above, then enable it.')}
      </p>
      <button
        type="button"
        className="app"
        draggable
        aria-label={t('Drag Tandelo to System Settings')}
        // The system drags the app itself, not a piece of this page.
        onDragStart={(event) => {
          event.preventDefault()
          bridge.drag()
        }}
        onKeyDown={(event) => {
          // The keyboard's way instead of dragging. Other keys, such as Tab, must pass untouched
          // or the focus would be stuck here.
          if (event.key !== 'Enter' && event.key !== ' ') return
          event.preventDefault()
          bridge.reveal()
        }}
      >
        <img src={appIcon} alt="" draggable={false} />
        Tandelo
        <Grip />
      </button>
      <p className="hint">{t('Already listed? Turn on its switch.')}</p>
      <IconButton className="close small" title={t('Close')} onClick={bridge.close}>
        <X aria-hidden />
      </IconButton>
    </main>
  )
}
