/*
 * Draws the recording as one card whose face, worked out from the recording's state, decides which
 * parts appear: the bar's controls, the countdown, the question at the end or the word that notes
 * are being made. Presses go to the overlay as commands or as changes of its menu and its discard
 * question, and the card is drawn again from the overlay's store. While the discard question is
 * open, it takes the place of everything in the header after the logo.
 */
import { Check, MicOff, Monitor, MonitorOff, Trash2, VolumeX, X } from 'lucide-react'
import { type ReactNode, useEffect, useRef } from 'react'
import { useStore } from 'zustand'
import type { OverlayState, RecorderBridge } from '#bridge/contract.ts'
import { t } from '#renderer/data/texts.ts'
import { brandLogo } from '#renderer/kit/brand-logo.tsx'
import { IconButton } from '#renderer/kit/icon-button.tsx'
import { Grip } from '../grip.tsx'
import { ChatButton } from './chat-button.tsx'
import { EndPrompt, StartCountdown } from './choices.tsx'
import { CommandButton } from './command-button.tsx'
import type { LiveChat } from './live-chat.ts'
import { type Face, faceOf, isChangeable, type Overlay } from './overlay.ts'
import { useBarWidth } from './use-bar-width.ts'
import { useDrag } from './use-drag.ts'

type CardProps = {
  overlay: Overlay
  chat: LiveChat
  recording: OverlayState
  onWidth: (width: number) => void
  onDrag: RecorderBridge['drag']
  /**
   * Should stay the same function between renders. The end prompt's effect depends on it, and a
   * new one would make it wait for painting and report again.
   */
  onEndPromptSeen: RecorderBridge['endPromptReady']
}

/** The recording itself: a bar that stays out of the way, or a card that asks. */
export function OverlayCard({ overlay, chat, recording, onWidth, onDrag, onEndPromptSeen }: CardProps) {
  // Takes the whole store, so any change in it renders the card again. The recording buttons and
  // the discard question rely on that: they ask canRun while rendering but do not subscribe
  // themselves.
  const { isConfirmingDiscard, menu } = useStore(overlay.store)
  const face = faceOf(recording)
  // Called for every face, because hooks may not depend on a condition. The flag tells it whether
  // this is the bar.
  const bar = useBarWidth(face === 'bar', onWidth)
  const drag = useDrag(onDrag)
  // An empty title falls back too, not just a missing one.
  const title = recording.title || t('New Meeting')

  return (
    <main className="card floating" ref={bar.card}>
      <header ref={bar.header}>
        {face === 'bar' && (
          <span
            className="grip"
            role="img"
            title={t('Drag to move')}
            aria-label={t('Drag to move')}
            {...drag}
          >
            <Grip />
          </span>
        )}
        <span className="logo" title={title}>
          <img src={brandLogo} alt="Tandelo" draggable={false} />
        </span>
        {isConfirmingDiscard ? (
          <DiscardQuestion overlay={overlay} />
        ) : (
          <>
            {face === 'bar' && <span className="divider" />}
            {face === 'bar' && <ChatButton chat={chat} overlay={overlay} />}
            {face !== 'bar' && <Heading title={title} face={face} calendar={recording.calendar} />}
            {(face === 'bar' || face === 'countdown') && (
              <ScreenSelector overlay={overlay} recording={recording} />
            )}
            <button
              type="button"
              className="icon audio-selector"
              aria-label={t('Recording audio')}
              aria-haspopup="menu"
              aria-expanded={menu === 'audio'}
              disabled={!isChangeable(recording) || face === 'end-prompt'}
              onClick={() => overlay.toggleMenu('audio')}
            >
              {/* Either may still be off from the meeting before. */}
              {recording.microphone ? <LevelMeter overlay={overlay} /> : <MicOff aria-hidden />}
              {recording.microphone && !recording.systemAudio && <VolumeX aria-hidden />}
            </button>
            {face === 'bar' && <RecordingButtons overlay={overlay} isPaused={recording.phase === 'paused'} />}
          </>
        )}
      </header>
      {face === 'countdown' && <StartCountdown overlay={overlay} recording={recording} />}
      {face === 'end-prompt' && (
        <EndPrompt overlay={overlay} recording={recording} onSeen={onEndPromptSeen} />
      )}
      {face === 'end-prompt' && (
        <CommandButton
          overlay={overlay}
          command="continue-recording"
          className="icon close"
          aria-label={t('Dismiss')}
        >
          <X aria-hidden />
        </CommandButton>
      )}
      {face === 'notes' && (
        <p className="notes-notice">
          <Check aria-hidden />
          {t('Generating your notes...')}
        </p>
      )}
    </main>
  )
}

/**
 * Names the meeting and says below it what has just happened, for the faces that have room for
 * text.
 */
function Heading({ title, face, calendar }: { title: string; face: Face; calendar: boolean }) {
  // The type demands an entry for each face, so a new face cannot be forgotten here.
  const subtitles: Record<Face, ReactNode> = {
    notes: t('Recording ended'),
    'end-prompt': t('Meeting ended'),
    countdown: t('Recording started'),
    bar: calendar && t('On your calendar'),
  }
  return (
    <div className="heading">
      <strong>{title}</strong>
      <small>{subtitles[face]}</small>
    </div>
  )
}

/** What is being filmed; opens the choice of it. */
function ScreenSelector({ overlay, recording }: { overlay: Overlay; recording: OverlayState }) {
  // Subscribed for the menu's state, which tells assistive technology whether the choice is open.
  const { menu } = useStore(overlay.store)
  const { video, sourceKind, sourceIcon, windowTitle } = recording
  // The button only opens the menu, yet it is disabled by whether video-on could run, even when
  // the screen is already being filmed. The picture depends on three cases: a crossed-out monitor
  // when video is off, the source's own icon when it is not a display and has one, and a plain
  // monitor otherwise.
  return (
    <IconButton
      className={video ? 'screen-selector' : 'screen-selector off'}
      title={video ? windowTitle || t('Recording meeting window') : t('Screen recording off')}
      aria-label={t('Recording screen')}
      aria-haspopup="menu"
      aria-expanded={menu === 'screen'}
      disabled={!overlay.canRun('video-on')}
      onClick={() => overlay.toggleMenu('screen')}
    >
      {!video && <MonitorOff aria-hidden />}
      {video &&
        (sourceKind !== 'display' && sourceIcon ? <img src={sourceIcon} alt="" /> : <Monitor aria-hidden />)}
    </IconButton>
  )
}

/**
 * A running recording offers only Pause. Finish and discard appear once it is paused, so neither
 * can be reached from the bar with a single press. The discard button runs no command: it opens
 * the question, and only that runs cancel.
 */
function RecordingButtons({ overlay, isPaused }: { overlay: Overlay; isPaused: boolean }) {
  return (
    <div className="recording-buttons">
      {isPaused && (
        <IconButton
          className="discard"
          title={t('Discard recording')}
          disabled={!overlay.canRun('cancel')}
          onClick={() => overlay.confirmDiscard(true)}
        >
          <Trash2 aria-hidden />
        </IconButton>
      )}
      <CommandButton overlay={overlay} command={isPaused ? 'resume' : 'pause'} className="button pause">
        {isPaused ? t('Resume') : t('Pause')}
      </CommandButton>
      {isPaused && (
        <CommandButton
          overlay={overlay}
          command="stop"
          className="button primary"
          title={t('Stop recording and generate notes')}
        >
          {t('Finish')}
        </CommandButton>
      )}
    </div>
  )
}

/**
 * Asks before the recording is thrown away. Both buttons go by whether cancel can run, so while it
 * cannot, the question can be neither confirmed nor taken back.
 */
function DiscardQuestion({ overlay }: { overlay: Overlay }) {
  const cancel = useRef<HTMLButtonElement>(null)
  useEffect(() => {
    // The harmless answer gets the focus, so pressing Enter at once keeps the recording.
    cancel.current?.focus()
    // Runs however the question ends. After Cancel the discard button is back and takes the focus.
    // If the recording is no longer paused or the bar is gone, no such button is found and nothing
    // happens.
    return () => {
      // Back to where the question came from, once that is there again.
      requestAnimationFrame(() => document.querySelector<HTMLElement>('.discard')?.focus())
    }
  }, [])
  return (
    <div className="discard-question">
      <p>{t('Discard recording?')}</p>
      <button
        ref={cancel}
        type="button"
        className="button"
        disabled={!overlay.canRun('cancel')}
        onClick={() => overlay.confirmDiscard(false)}
      >
        {t('Cancel')}
      </button>
      <CommandButton overlay={overlay} command="cancel" className="button danger">
        {t('Discard')}
      </CommandButton>
    </div>
  )
}

/**
 * A component of its own, so that a new sound level renders just these three bars and not the
 * whole card. The level is passed as a CSS variable, to which React adds no unit, and the styles
 * can reckon with the plain number.
 */
function LevelMeter({ overlay }: { overlay: Overlay }) {
  return (
    <span className="level" style={{ '--level': useStore(overlay.level) }}>
      <i />
      <i />
      <i />
    </span>
  )
}
