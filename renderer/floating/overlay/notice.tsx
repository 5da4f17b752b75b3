/*
 * Shows an error, a missing permission or both beside the recording, and tells the window how wide
 * that is. It renders nothing when there is neither.
 */
import { useEffect, useRef } from 'react'
import type { OverlayState } from '#bridge/contract.ts'
import { t } from '#renderer/data/texts.ts'
import { CommandButton } from './command-button.tsx'
import { faceOf, type Overlay } from './overlay.ts'
import './notice.css'

type NoticeProps = {
  overlay: Overlay
  recording: OverlayState
  error: string
  /** Told how wide the window must be for it. */
  onWidth: (width: number) => void
}

/** What went wrong with the recording, and the way to the permission that it lacks. */
export function Notice({ overlay, recording, error, onWidth }: NoticeProps) {
  const notice = useRef<HTMLDivElement>(null)
  const needsPermission = recording.permissionRequired && faceOf(recording) === 'bar'
  // With a missing permission and no error, the box holds an empty line and the button.
  const isShown = error !== '' || needsPermission

  useEffect(() => {
    const box = notice.current
    if (!isShown || !box) return
    // Rounded up, so that a box 212.4 pixels wide gets 213 and is not cut off.
    const observer = new ResizeObserver(() => onWidth(Math.ceil(box.getBoundingClientRect().width)))
    observer.observe(box)
    return () => {
      observer.disconnect()
      // Gives the width back once the notice is gone, since the observer no longer reports by
      // then.
      onWidth(0)
    }
  }, [isShown, onWidth])

  if (!isShown) return null
  return (
    <div ref={notice} className="notice floating">
      <p className="error-line" role="status" title={t(error)}>
        {t(error)}
      </p>
      {needsPermission && (
        <CommandButton
          overlay={overlay}
          command="permissions"
          className="button small primary permission-button"
        >
          {t('Settings')}
        </CommandButton>
      )}
    </div>
  )
}
