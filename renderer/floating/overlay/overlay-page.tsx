import { type DragEvent, useEffect, useState } from 'react'
import { useStore } from 'zustand'
import type { RecorderBridge } from '#bridge/contract.ts'
import { t, useLocale } from '#renderer/data/texts.ts'
import { CommandButton } from './command-button.tsx'
import type { LiveChat } from './live-chat.ts'
import { LivePanel } from './live-panel.tsx'
import { faceOf, type Overlay } from './overlay.ts'
import { OverlayCard } from './overlay-card.tsx'
import { SourceMenus } from './source-menus.tsx'
import { usePointer } from './use-pointer.ts'
import '../floating.css'
import './live-panel.css'
import './overlay.css'

type PageProps = { overlay: Overlay; chat: LiveChat; bridge: RecorderBridge }

/** Everything that floats over the screen while a meeting is recorded. */
export function OverlayPage({ overlay, chat, bridge }: PageProps) {
  useLocale()
  const { recording, failure, menu } = useStore(overlay.store)
  const isNear = usePointer(bridge.hover)
  const [isPauseFocused, setPauseFocused] = useState(false)
  const files = useFileDrop({ overlay, chat, bridge })

  useEffect(() => {
    const goBack = ({ key }: KeyboardEvent) => key === 'Escape' && overlay.goBack()
    addEventListener('keydown', goBack)
    return () => removeEventListener('keydown', goBack)
  }, [overlay])

  if (!recording) return null
  const { phase, deadline, permissionRequired } = recording
  const face = faceOf(recording)
  const isPaused = phase === 'paused' || (deadline === null && phase !== 'recording')
  const error = failure || recording.error
  const classes = ['overlay', isPaused && 'paused', (isNear || menu || isPauseFocused) && 'controls-open']
  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: it only watches what happens to the things inside.
    <div
      className={classes.filter(Boolean).join(' ')}
      data-face={face}
      onFocus={({ target }) => setPauseFocused(target.matches('.pause:focus-visible'))}
      onBlur={() => setPauseFocused(false)}
      {...files.handlers}
    >
      <OverlayCard overlay={overlay} chat={chat} bridge={bridge} recording={recording} />
      {(error || (permissionRequired && face === 'bar')) && (
        <div className="notice floating">
          <p className="error-line" role="status" title={error}>
            {error}
          </p>
          {permissionRequired && face === 'bar' && (
            <CommandButton
              overlay={overlay}
              command="permissions"
              className="button small primary permission-button"
            >
              {t('Settings')}
            </CommandButton>
          )}
        </div>
      )}
      <SourceMenus overlay={overlay} recording={recording} />
      <LivePanel chat={chat} isDropping={files.isDropping} onLayout={bridge.chatLayout} />
    </div>
  )
}

/** Files can be dropped on the bar and on the questions above it. */
function useFileDrop({ overlay, chat, bridge }: PageProps) {
  const [isDropping, setDropping] = useState(false)

  function isTarget({ target, dataTransfer }: DragEvent) {
    const { isEnabled, isSending } = chat.store.getState()
    const isOver = target instanceof Element && target.closest('.card, .live-panel') !== null
    return isOver && isEnabled && !isSending && dataTransfer.types.includes('Files')
  }

  return {
    isDropping,
    handlers: {
      onDragOver(event: DragEvent) {
        event.preventDefault()
        const accepts = isTarget(event)
        event.dataTransfer.dropEffect = accepts ? 'copy' : 'none'
        if (accepts && !isDropping) {
          overlay.closeMenu()
          if (!chat.store.getState().isOpen) chat.toggle(true)
          bridge.hover(true).catch(() => {})
        }
        setDropping(accepts)
      },
      onDragLeave({ relatedTarget }: DragEvent) {
        if (relatedTarget === null) setDropping(false)
      },
      onDrop(event: DragEvent) {
        event.preventDefault()
        setDropping(false)
        if (!isTarget(event)) return
        chat.toggle(true)
        chat.addFiles(event.dataTransfer.files)
      },
    },
  }
}
