import { t, useLocale } from '#renderer/data/texts.ts'
import { BrowserBack } from './browser-back.tsx'

/** Leads out of a dialog or a screen that can't be shown, as it would have itself. */
export function WayOut({ onClose }: { onClose: () => void }) {
  useLocale()
  return (
    <>
      <BrowserBack leave={onClose} />
      <button type="button" className="button small" onClick={onClose}>
        {t('Close')}
      </button>
    </>
  )
}
