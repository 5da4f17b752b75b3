import { type ClipboardEvent, type FormEvent, useEffect, useId, useState } from 'react'
import { useStore } from 'zustand'
import { t, useLocale } from '#renderer/data/texts.ts'
import { Dialog } from '#renderer/kit/dialog.tsx'
import { ErrorLine } from '#renderer/kit/error-line.tsx'
import { MeetingBotIcon } from '#renderer/kit/meeting-bot-icon.tsx'
import { meetingInviteLink } from './meeting-link.ts'
import { newMeeting } from './new-meeting.ts'
import './new-meeting-dialog.css'

const samples = [
  'meet.google.com/abc-defg-hij',
  'teams.microsoft.com/l/meetup-join/1a2b3c4d',
  'zoom.us/j/12345678901',
]

/** One sample after the other, for as long as the field is empty. */
function useSample(isEmpty: boolean) {
  const [index, setIndex] = useState(0)
  useEffect(() => {
    if (!isEmpty) return
    setIndex(0)
    const timer = setInterval(() => setIndex((index) => (index + 1) % samples.length), 3_000)
    return () => clearInterval(timer)
  }, [isEmpty])
  return samples[index]
}

/** Sends the assistant into a meeting that goes on. */
export function InviteDialog({ onClose }: { onClose: () => void }) {
  useLocale()
  const { store, setLink, forgetError, invite } = newMeeting()
  const { link, isInviting, error } = useStore(store)
  const sample = useSample(!link)
  const errorId = useId()
  useEffect(() => forgetError, [forgetError])

  function onSubmit(event: FormEvent) {
    event.preventDefault()
    void invite()
  }

  function onPaste(event: ClipboardEvent) {
    const pasted = meetingInviteLink(event.clipboardData.getData('text'))
    if (!pasted) return
    event.preventDefault()
    setLink(pasted.url)
  }

  return (
    <Dialog title={t('Invite Tandelo')} className="new-meeting-dialog" onClose={onClose}>
      <h2>
        <MeetingBotIcon aria-hidden />
        {t('Invite Tandelo')}
      </h2>
      <p>{t('Tandelo will join your meeting happening now and record it. Paste the meeting link below.')}</p>
      <form onSubmit={onSubmit}>
        <label className="field">
          <span className="label">{t('Meeting link')}</span>
          <input
            className="text-input large"
            inputMode="url"
            autoCapitalize="none"
            autoComplete="off"
            spellCheck={false}
            required
            placeholder={sample}
            value={link}
            disabled={isInviting}
            aria-invalid={Boolean(error)}
            aria-describedby={error ? errorId : undefined}
            onChange={(event) => setLink(event.target.value)}
            onPaste={onPaste}
          />
        </label>
        <div className="modal-actions">
          <button type="submit" className="button primary" disabled={isInviting || !link.trim()}>
            <MeetingBotIcon aria-hidden />
            {isInviting ? t('Inviting…') : t('Invite Tandelo')}
          </button>
          <ErrorLine id={errorId}>{error}</ErrorLine>
        </div>
      </form>
    </Dialog>
  )
}
