import { Maximize2, Monitor } from 'lucide-react'
import type { Ref } from 'react'
import { t } from '#renderer/data/texts.ts'
import { LoadingSpinner } from '#renderer/kit/loading-spinner.tsx'
import './browser-preview.css'

type BrowserPreviewProps = {
  label: string
  /** The latest picture of the bot's screen. */
  snapshot?: string
  /** The browser is being started. */
  starting?: boolean
  disabled?: boolean
  onOpen: () => void
  ref?: Ref<HTMLButtonElement>
}

/** A bot's screen in small: what is on it, or a monitor. Opens the browser. */
export function BrowserPreview({
  label,
  snapshot,
  starting = false,
  disabled = starting,
  onOpen,
  ref,
}: BrowserPreviewProps) {
  return (
    <button
      ref={ref}
      type="button"
      className="browser-preview"
      aria-label={label}
      title={label}
      aria-busy={starting}
      disabled={disabled}
      onClick={onOpen}
    >
      {snapshot && <img src={snapshot} alt="" draggable={false} />}
      {starting && <LoadingSpinner label={t('Starting browser')} />}
      {!starting && snapshot && (
        <span className="open-chip">
          <Maximize2 aria-hidden />
          {t('Open')}
        </span>
      )}
      {!starting && !snapshot && <Monitor aria-hidden />}
    </button>
  )
}
