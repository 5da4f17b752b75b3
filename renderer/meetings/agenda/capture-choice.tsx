import { Mic } from 'lucide-react'
import type { CalendarEvent, CaptureMode } from '#common/records/calendar.ts'
import { isMobileBrowser } from '#renderer/data/platform.ts'
import { t } from '#renderer/data/texts.ts'
import { MeetingBotIcon } from '#renderer/kit/meeting-bot-icon.tsx'
import { PersonTooltip } from '#renderer/kit/person-tooltip.tsx'
import { mobileFeedback } from '#renderer/kit/phone/mobile-feedback.ts'
import { RecordMark } from '#renderer/kit/record-mark.tsx'
import { Toggle } from '#renderer/kit/toggle.tsx'
import { meetings } from '../meetings.ts'
import { captureMode } from './agenda.ts'
import { date } from './calendar-time.ts'
import { useAgendaState } from './use-agenda.ts'
import './capture-choice.css'

/** The event with what the user has just chosen for it, until the service has that. */
function useChosen(event: CalendarEvent) {
  const chosen = useAgendaState(({ choices }) => choices[event.id])
  const shown = chosen ? { ...event, captureMode: chosen, joinEnabled: chosen === 'bot' } : event
  return { shown, isSaving: chosen !== undefined }
}

/** Two round buttons. Each keeps its place, so that a look down the column tells who records what. */
export function CaptureChoice({ event, now }: { event: CalendarEvent; now: Date }) {
  const { shown, isSaving } = useChosen(event)
  const mode = captureMode(shown)
  const isUnknown = !shown.captureMode && shown.joinEnabled === undefined
  // A phone held sideways has no computer's sound either.
  const canRecordHere = date(event.start) > now && (!isMobileBrowser || mode === 'desktop')

  const choice = (label: string, chosen: CaptureMode, isPossible = true) => ({
    type: 'button' as const,
    'aria-label': label,
    'aria-pressed': mode === chosen,
    disabled: isUnknown || !isPossible,
    // A disabled button would lose the focus while its choice is saved.
    'aria-disabled': isSaving || undefined,
    onClick() {
      if (!isSaving) void meetings().agenda.choose(event, mode === chosen ? 'disabled' : chosen)
    },
  })

  return (
    // biome-ignore lint/a11y/useSemanticElements: a fieldset would bring a frame and a legend.
    <div
      className="capture-choice"
      role="group"
      aria-label={t('Recording method for {{v0}}', { v0: event.title })}
      aria-busy={isSaving}
    >
      <PersonTooltip name={event.meetingUrl ? t('Invite Tandelo') : t('No supported meeting link found')}>
        {/* What is disabled tells nobody why. */}
        <span tabIndex={event.meetingUrl ? undefined : 0}>
          <button
            {...choice(t('Invite Tandelo for {{v0}}', { v0: event.title }), 'bot', Boolean(event.meetingUrl))}
          >
            <MeetingBotIcon aria-hidden />
          </button>
        </span>
      </PersonTooltip>
      {canRecordHere && (
        <PersonTooltip name={t('Record bot-free')}>
          <button {...choice(t('Record bot-free for {{v0}}', { v0: event.title }), 'desktop')}>
            <Mic aria-hidden />
          </button>
        </PersonTooltip>
      )}
    </div>
  )
}

/** The phone's one choice: whether the bot joins. */
export function JoinSwitch({ event }: { event: CalendarEvent }) {
  const { shown, isSaving } = useChosen(event)
  const isOn = shown.joinEnabled === true
  if (!event.meetingUrl) return null
  return (
    // biome-ignore lint/a11y/useSemanticElements: a fieldset would bring a frame and a legend.
    <div className="join-switch" role="group" aria-label={t('Tandelo joining {{v0}}', { v0: event.title })}>
      <Toggle
        label={t('Invite Tandelo for {{v0}}', { v0: event.title })}
        title={isOn ? t('Tandelo invited') : t('Invite Tandelo')}
        checked={isOn}
        disabled={shown.joinEnabled === undefined}
        pending={isSaving}
        onChange={(isInvited) => {
          mobileFeedback()
          void meetings().agenda.choose(event, isInvited ? 'bot' : 'disabled')
        }}
      >
        <RecordMark size={18} />
      </Toggle>
    </div>
  )
}
