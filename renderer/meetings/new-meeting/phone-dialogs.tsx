/*
 * Draws two dialogs for people on a phone: the steps for recording a call, and the way to the app.
 * The first shows fixed texts from the phone's description. The second follows what the
 * new-meeting store knows of the app's address; the lookup itself is started elsewhere, by
 * `recordHere`.
 */
import { Phone } from 'lucide-react'
import { useStore } from 'zustand'
import { t, useLocale } from '#renderer/data/texts.ts'
import { Dialog } from '#renderer/kit/dialog.tsx'
import { ErrorLine } from '#renderer/kit/error-line.tsx'
import { newMeeting } from './new-meeting.ts'
import { phone } from './phone-platform.ts'
import './new-meeting-dialog.css'

/** How a call is recorded with the phone's own means. */
export function PhoneCallGuide({ onClose }: { onClose: () => void }) {
  useLocale()
  // The untranslated label is the list key, so the labels within one phone's steps have to differ.
  return (
    <Dialog title={t('Capture phone calls')} className="new-meeting-dialog" onClose={onClose}>
      <h2>
        <Phone aria-hidden />
        {t('Capture phone calls')}
      </h2>
      <ol className="numbered">
        {phone.callSteps.map(([label, step]) => (
          <li key={label}>
            <strong>{t(label)}</strong> {t(step)}
          </li>
        ))}
      </ol>
      <div className="modal-actions">
        <a className="button quiet" href={phone.callHelp} target="_blank" rel="noopener noreferrer">
          {t('Learn more')}
        </a>
        <button type="button" className="button primary" onClick={onClose}>
          {t('Got it')}
        </button>
      </div>
    </Dialog>
  )
}

/** Leads to the phone's app, which records what is said around it. */
export function PhoneAppDialog({ onClose }: { onClose: () => void }) {
  useLocale()
  // Selecting `phoneApp` alone spares a redraw when the link field changes. The lookup replaces
  // the object as a whole, so an old error doesn't linger beside a new address.
  const { isLooking, address, error } = useStore(newMeeting().store, ({ phoneApp }) => phoneApp)
  const store = phone.storeName()
  // An address goes before an error, and an error before the status. A finished lookup without a
  // usable address leaves neither, and the text says that the app is coming soon.
  return (
    <Dialog title={t('In-person')} className="new-meeting-dialog" onClose={onClose}>
      <h2>{t('In-person')}</h2>
      <p>{t('Record in-person conversations with the Tandelo app.')}</p>
      <div className="modal-actions">
        {address ? (
          <a className="button primary" href={address}>
            {t('View on')} {store}
          </a>
        ) : error ? (
          <ErrorLine>{error}</ErrorLine>
        ) : (
          <p role="status">{isLooking ? t('Checking availability…') : `${t('Coming soon to')} ${store}.`}</p>
        )}
      </div>
    </Dialog>
  )
}
