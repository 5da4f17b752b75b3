/*
 * Shows a dialog that follows the computer's recording permissions and lets the user ask for
 * missing ones. Each mounted dialog has one controller; requesting, starting and cancelling go
 * through its shared `run`, whose `busy` disables the buttons and whose `error` feeds the error
 * line. Access is read on mount and repeatedly until unmount. With `resume`, the main button
 * starts the waiting recording and closes on success; without it, it simply closes.
 */
import { LoaderCircle } from 'lucide-react'
import { useEffect, useState } from 'react'
import { useStore } from 'zustand'
import type { DesktopBridge } from '#bridge/contract.ts'
import { desktop } from '#renderer/data/desktop.ts'
import { t, useLocale } from '#renderer/data/texts.ts'
import { Dialog } from '#renderer/kit/dialog.tsx'
import { ErrorLine } from '#renderer/kit/error-line.tsx'
import { createOneAtATime } from '../one-at-a-time.ts'
import { type AccessBridge, createRecordingAccess } from './recording-access.ts'
import { RecordingPermissionRows } from './recording-permission-rows.tsx'

type Bridge = AccessBridge & Partial<Pick<DesktopBridge, 'recordingCommand'>>

type RecordingPermissionsDialogProps = {
  /** A recording could not start for lack of them; it starts from here. */
  resume: boolean
  onClose: () => void
  bridge?: Bridge | undefined
}

function createPermissionsDialog(bridge: Bridge | undefined) {
  const operations = createOneAtATime()
  const { run } = operations
  // The reader gets the same `operations`, so a failed reading and a failed start are told in the
  // same place.
  const access = createRecordingAccess(bridge, operations)
  let wasKept = false

  const start = (close: () => void) =>
    run('start', async () => {
      const recording = await bridge?.recordingCommand?.('retry-start')
      // A refused start comes back as a normal answer with an error text. Throwing hands it to
      // `run` like a rejected call.
      if (recording?.error) throw new Error(recording.error)
      // Any other phase, or no answer at all, keeps the dialog open; reading again shows what is
      // allowed now without waiting for the next tick.
      if (recording?.phase === 'starting' || recording?.phase === 'recording') close()
      else await access.read()
    })

  const cancel = (resume: boolean, close: () => void) =>
    run('cancel', async () => {
      try {
        if (resume) await bridge?.recordingCommand?.('dismiss-permissions')
      } catch (failure) {
        // Told once. Whoever wants to leave all the same isn't locked in.
        if (!wasKept) {
          // Stays set for the life of the dialog: the first failure is thrown and skips `close()`,
          // a second one falls through to it.
          wasKept = true
          throw failure
        }
      }
      close()
    })

  return { ...access, operations, start, cancel }
}

/** Asks for what the system has to allow: to be ready for meetings, or for a recording that waits for it. */
export function RecordingPermissionsDialog({
  resume,
  onClose,
  bridge = desktop,
}: RecordingPermissionsDialogProps) {
  useLocale()
  // The initializer runs once per mount, so `wasKept` and both stores outlive renders. A different
  // `bridge` passed later isn't picked up.
  const [dialog] = useState(() => createPermissionsDialog(bridge))
  const { busy, error } = useStore(dialog.operations.store)
  const { access } = useStore(dialog.store)
  // Screen recording is left out because it is optional. While the access is null this is falsy,
  // which keeps the main button disabled.
  const isReady = access?.supported && access.microphone && access.systemAudio
  const cancel = () => void dialog.cancel(resume, onClose)
  // `watch` returns its own stop function, which React then calls on unmount.
  useEffect(() => dialog.watch(), [dialog])

  return (
    <Dialog
      title={t('Set up Tandelo on your computer')}
      className="recording-permissions-dialog"
      focusInput={false}
      onClose={cancel}
    >
      <h2>{t('Set up Tandelo on your computer')}</h2>
      <p className="lead">
        {t("Let Tandelo capture your meetings using your computer's audio and screen recording.")}
      </p>
      {!access ? (
        <p className="checking" role="status">
          <LoaderCircle className="turning" aria-hidden />
          {t('Checking permissions…')}
        </p>
      ) : access.supported ? (
        <RecordingPermissionRows access={access} busy={busy} onRequest={dialog.request} />
      ) : (
        <p className="checking">{t('Meeting recording is unavailable on this operating system.')}</p>
      )}
      <ErrorLine>{error}</ErrorLine>
      <div className="modal-actions">
        <button type="button" className="button" disabled={Boolean(busy)} onClick={cancel}>
          {t('Cancel')}
        </button>
        <button
          type="button"
          className="button primary"
          disabled={Boolean(busy) || !isReady}
          onClick={() => (resume ? void dialog.start(onClose) : onClose())}
        >
          {busy === 'start' ? t('Starting…') : resume ? t('Start recording') : t('Done')}
        </button>
      </div>
    </Dialog>
  )
}
