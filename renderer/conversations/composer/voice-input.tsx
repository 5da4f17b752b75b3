/*
 * Draws the composer's row of tools around a recorder whose state lives outside React. The phase
 * is read from the recorder as a snapshot, and what the user presses goes back to it as calls, so
 * nothing about the recording is kept here. On a phone one microphone button stays in the row and
 * changes icon, label and action with the phase; elsewhere the whole row gives way to the waveform
 * and two finishing buttons until the recorder is idle again. The error of a failed attempt stands
 * above the row in both layouts.
 */
import { Check, Mic, Square, X } from 'lucide-react'
import { type ReactNode, useEffect, useRef, useSyncExternalStore } from 'react'
import { usePhoneLayout } from '#renderer/data/platform.ts'
import { t, useLocale } from '#renderer/data/texts.ts'
import { Failure } from '#renderer/kit/failure.tsx'
import { IconButton } from '#renderer/kit/icon-button.tsx'
import { LoadingSpinner } from '#renderer/kit/loading-spinner.tsx'
import type { VoiceRecorder, VoiceState } from './voice-recorder.ts'
import { Waveform } from './waveform.tsx'
import './voice-input.css'

type VoiceInputProps = {
  voice: VoiceRecorder
  disabled?: boolean
  /** Buttons before the microphone. */
  leading?: ReactNode
  /** The send button. */
  children?: ReactNode
  /** The composer holds something to send. */
  hasContent?: boolean
}

/** The composer's tools, among them the microphone. While it is on, its own controls take their place. */
export function VoiceInput({
  voice,
  disabled = false,
  leading,
  children,
  hasContent = false,
}: VoiceInputProps) {
  useLocale()
  const isPhone = usePhoneLayout()
  const state = useSyncExternalStore(voice.subscribe, voice.getSnapshot)
  const isIdle = state.phase === 'idle'

  // The effect does nothing on mount: it hands over leave as its cleanup, which runs on unmount or
  // when another recorder is passed. A running recording is then finished as a draft rather than
  // lost.
  useEffect(() => voice.leave, [voice])
  useEffect(() => {
    // The dependency is isIdle rather than the phase, so one listener lasts from starting through
    // transcribing.
    if (isIdle) return
    const onKey = (event: KeyboardEvent) => {
      if (event.key !== 'Escape') return
      event.preventDefault()
      event.stopPropagation()
      voice.cancel()
    }
    // Listening on the window in the capture phase gets Escape before the elements inside the page
    // do; with propagation stopped, the same key press doesn't also close something around the
    // composer. Removal must name capture too, or the listener would stay.
    addEventListener('keydown', onKey, { capture: true })
    return () => removeEventListener('keydown', onKey, { capture: true })
  }, [voice, isIdle])

  const microphone = (
    <IconButton
      title={isPhone ? phoneLabel(state) : t('Start voice input')}
      disabled={disabled || state.phase === 'starting' || state.phase === 'transcribing'}
      onClick={() => void (state.phase === 'recording' ? voice.finish(false) : voice.start())}
    >
      {isIdle ? (
        <Mic aria-hidden />
      ) : state.phase === 'recording' ? (
        <Square className="stop" aria-hidden />
      ) : (
        <LoadingSpinner />
      )}
    </IconButton>
  )

  // Retry appears only if the recorder kept audio; a refused microphone leaves just the message.
  // On a phone, an idle composer shows either the microphone or, once it has content, the send
  // button. During voice input the microphone button stays even with content, because it is what
  // stops the recording.
  return (
    <div className="voice-input">
      {state.phase === 'idle' && state.error && (
        <Failure retry={state.unheard && t('Retry')} onRetry={() => void voice.retry()} disabled={disabled}>
          {state.error}
        </Failure>
      )}
      {isPhone ? (
        <div className="tools">
          {!isIdle && <VoiceStatus state={state} />}
          {leading}
          {!isIdle && (
            <IconButton title={t('Cancel voice input')} onClick={voice.cancel}>
              <X aria-hidden />
            </IconButton>
          )}
          {(!hasContent || !isIdle) && microphone}
          {hasContent && children}
        </div>
      ) : isIdle ? (
        <div className="tools">
          {leading}
          {microphone}
          {children}
        </div>
      ) : (
        <VoiceControls state={state} disabled={disabled} onFinish={(send) => void voice.finish(send)} />
      )}
    </div>
  )
}

/**
 * Starting shares its label with idle; only the spinner and the disabled button tell them apart.
 */
function phoneLabel({ phase }: VoiceState) {
  if (phase === 'recording') return t('Stop and transcribe')
  return phase === 'transcribing' ? t('Transcribing voice') : t('Start voice input')
}

type VoiceControlsProps = { state: VoiceState; disabled: boolean; onFinish: (send: boolean) => void }

/**
 * Stands in for the tools in each phase but idle. The disabled flag blocks only sending: a
 * recording can still be turned into a draft.
 */
function VoiceControls({ state, disabled, onFinish }: VoiceControlsProps) {
  const isRecording = state.phase === 'recording'
  const first = useRef<HTMLButtonElement>(null)
  // The button that was pressed is gone, and the focus with it.
  useEffect(() => {
    // Focus moves only if it fell back to the body, so a user who went on to another field isn't
    // pulled away. It waits for the recording because the button is disabled before that and
    // couldn't take focus.
    if (isRecording && document.activeElement === document.body) first.current?.focus()
  }, [isRecording])
  // Has three values: true puts the spinner on the send button, false on the draft button, and
  // undefined, outside transcribing, on neither. Hence the strict comparison with false below.
  const sending = state.phase === 'transcribing' ? state.send : undefined
  return (
    <div className="tools">
      <Waveform analyser={isRecording ? state.analyser : undefined} />
      <VoiceStatus state={state} />
      <IconButton
        ref={first}
        title={t('Transcribe to draft')}
        disabled={!isRecording}
        onClick={() => onFinish(false)}
      >
        {sending === false ? <LoadingSpinner /> : <X aria-hidden />}
      </IconButton>
      <IconButton
        className="send"
        title={t('Transcribe and send')}
        aria-label={sending ? t('Sending voice message') : t('Transcribe and send')}
        aria-busy={sending}
        disabled={!isRecording || disabled}
        onClick={() => onFinish(true)}
      >
        {sending ? <LoadingSpinner /> : <Check aria-hidden />}
      </IconButton>
    </div>
  )
}

function VoiceStatus({ state: { phase } }: { state: VoiceState }) {
  // The idle text is there only so that each phase has an entry; both callers leave this component
  // out when idle.
  const texts = {
    idle: '',
    starting: t('Starting microphone'),
    recording: t('Recording'),
    transcribing: t('Transcribing'),
  }
  return (
    <span className="status" role="status">
      {texts[phase]}
    </span>
  )
}
