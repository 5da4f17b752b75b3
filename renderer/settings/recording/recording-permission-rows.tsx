/*
 * Draws one list item for each recording permission: a sign where the system has granted it,
 * otherwise a button that asks for it. What is granted and what is running come in from the
 * surrounding dialog, and a press goes back out through `onRequest`. The one thing remembered here
 * is which button was pressed last, so that keyboard focus can move to the sign that replaces it.
 */
import { Info, LoaderCircle, type LucideIcon, Mic, Video, Volume2 } from 'lucide-react'
import { useRef } from 'react'
import type { RecordingAccess, RecordingPermission } from '#bridge/contract.ts'
import type { TextKey } from '#common/texts.ts'
import { t, useLocale } from '#renderer/data/texts.ts'
import { Settled } from '#renderer/kit/settled.tsx'
import './recording-permissions.css'

/**
 * `kind` is also the key that is looked up in the access record, so it has to match a field there.
 * The order here is the order on screen.
 */
const permissions: { kind: RecordingPermission; title: TextKey; heading: TextKey; icon: LucideIcon }[] = [
  { kind: 'microphone', title: 'Microphone', heading: 'Capture your voice', icon: Mic },
  { kind: 'systemAudio', title: 'System audio', heading: "Capture other people's voices", icon: Volume2 },
  { kind: 'video', title: 'Screen recording', heading: 'Capture meeting video', icon: Video },
]

type RecordingPermissionRowsProps = {
  /**
   * Null draws every permission as not granted, and the buttons stay usable while `busy` is empty:
   * only an explicit `supported: false` blocks them.
   */
  access: RecordingAccess | null
  /** What the screen around them does at the moment: the permission that is asked for, or something else. */
  busy: string
  onRequest: (kind: RecordingPermission) => void
}

/** What the system has to allow before this computer can record. */
export function RecordingPermissionRows({ access, busy, onRequest }: RecordingPermissionRowsProps) {
  useLocale()
  const asked = useRef<RecordingPermission>(null)
  /** What takes the place of a pressed button takes its focus too, unless the user has gone on. */
  const takeFocus = (kind: RecordingPermission) => (sign: HTMLElement | null) => {
    // When the focused button is removed, the browser leaves focus on the body. Focus anywhere
    // else means that the user has moved on and must not be pulled back.
    if (sign && asked.current === kind && document.activeElement === document.body) sign.focus()
  }
  return (
    <>
      <ul className="recording-permission-rows">
        {permissions.map(({ kind, title, heading, icon: Icon }) => (
          <li key={kind}>
            {busy === kind ? <LoaderCircle className="turning" aria-hidden /> : <Icon aria-hidden />}
            <h2>
              {t(heading)}
              {kind === 'video' && <small className="badge">{t('Optional')}</small>}
            </h2>
            {access?.[kind] ? (
              <Settled
                ref={takeFocus(kind)}
                tabIndex={-1}
                role="img"
                aria-label={t('{{v0}} enabled', { v0: t(title) })}
              >
                {t('Enabled')}
              </Settled>
            ) : (
              <button
                type="button"
                className="button small"
                disabled={Boolean(busy) || access?.supported === false}
                onClick={() => {
                  // Set before asking, so that it is in place when the answer draws the sign.
                  asked.current = kind
                  onRequest(kind)
                }}
              >
                {kind === 'video' ? t('Allow screen recording') : t('Enable {{v0}}', { v0: t(title) })}
              </button>
            )}
            {kind === 'video' && (
              <p>
                <Info aria-hidden />
                {t('Tandelo will only access your screen when you are recording a meeting.')}
              </p>
            )}
          </li>
        ))}
      </ul>
      {access?.supported === false && (
        <p className="notice-line">{t('Recording permissions aren’t available on this device yet.')}</p>
      )}
    </>
  )
}
