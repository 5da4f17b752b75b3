/*
 * Draws the control for a new meeting, a split button or one compact icon, and the menu that it
 * opens. The outer component reads the live recording and passes its phase on, which decides the
 * label, the mark and what is disabled. The control itself keeps just whether its menu is open. A
 * choice goes on to the new-meeting functions or sets the app's modal, and nothing here waits for
 * the outcome.
 */
import { ChevronDown, Globe, Mic, Phone } from 'lucide-react'
import { type KeyboardEvent, type ReactNode, type RefObject, useRef, useState } from 'react'
import type { RecordingPhase } from '#bridge/contract.ts'
import { app } from '#renderer/app/app.ts'
import { desktop } from '#renderer/data/desktop.ts'
import { useLiveRecording } from '#renderer/data/live-recording.ts'
import { isMobileBrowser } from '#renderer/data/platform.ts'
import { t, useLocale } from '#renderer/data/texts.ts'
import { IconButton } from '#renderer/kit/icon-button.tsx'
import { Menu } from '#renderer/kit/menu.tsx'
import { RecordMark } from '#renderer/kit/record-mark.tsx'
import { useOutsidePress } from '#renderer/kit/use-outside-press.ts'
import { newMeeting } from './new-meeting.ts'
import { OnlineMeetingIcon } from './online-meeting-icon.tsx'
import './new-meeting.css'

/**
 * Functions instead of texts, so `t` runs when a label is drawn and not once when the module
 * loads.
 */
const labels: Record<RecordingPhase, () => string> = {
  idle: () => t('New meeting'),
  starting: () => t('Starting…'),
  recording: () => t('Recording…'),
  paused: () => t('Paused'),
  stopping: () => t('Stopping…'),
  uploading: () => t('Saving meeting…'),
}

/** Starts a recording or invites the assistant, and tells what this computer records. */
export function NewMeeting({ compact }: { compact?: boolean }) {
  // Without a live recording there is no phase, and the control stands at idle.
  return <NewMeetingControl compact={compact} phase={useLiveRecording()?.phase ?? 'idle'} />
}

type ControlProps = {
  /** One icon, for the phone's bar. */
  compact?: boolean
  /**
   * Given from outside, so the control can be drawn in any phase without a live recording.
   */
  phase: RecordingPhase
}

export function NewMeetingControl({ compact = false, phase }: ControlProps) {
  useLocale()
  // A paused recording counts as running, so the main button passes true and the recording is
  // shown instead of a second one being started. Uploading belongs to neither group: the button
  // stays enabled and opens the menu.
  const isRunning = phase === 'recording' || phase === 'paused'
  // Between two settled phases the main button and the computer menu's recording entries are
  // disabled, while the assistant can still be invited.
  const isWorking = phase === 'starting' || phase === 'stopping'
  const [isOpen, setIsOpen] = useState(false)
  const root = useRef<HTMLDivElement>(null)
  const opener = useRef<HTMLButtonElement>(null)
  // The ref holds the whole control, opener included, so a press on the opener is left to
  // `toggle`. If it counted as outside, the menu could close on the press and open again on the
  // click.
  useOutsidePress([root], () => setIsOpen(false), isOpen)
  const toggle = () => setIsOpen(!isOpen)
  // Shared by the two possible openers. `as const` keeps 'menu' a literal, as the type of
  // `aria-haspopup` doesn't take any string.
  const menu = { 'aria-haspopup': 'menu', 'aria-expanded': isOpen } as const

  function onKeyDown(event: KeyboardEvent) {
    // An open menu gets its arrow keys untouched; for a closed one the key opens it instead of
    // scrolling the page.
    if (event.key !== 'ArrowDown' || isOpen) return
    event.preventDefault()
    setIsOpen(true)
  }

  return (
    <div ref={root} className={compact ? 'new-meeting compact' : 'new-meeting'}>
      {compact ? (
        <IconButton ref={opener} title={t('New meeting')} {...menu} onClick={toggle} onKeyDown={onKeyDown}>
          <RecordMark />
        </IconButton>
      ) : (
        <div className="split-button">
          <button
            type="button"
            disabled={isWorking}
            onClick={() => {
              // A recording that is being sent keeps nobody from the next one.
              if (!desktop || phase === 'uploading') return toggle()
              // The menu may still be open from the arrow button beside this one.
              setIsOpen(false)
              newMeeting().record(isRunning)
            }}
          >
            {isRunning ? <i className={`recording-dot ${phase}`} /> : <RecordMark />}
            <span>{labels[phase]()}</span>
          </button>
          <button
            ref={opener}
            type="button"
            title={t('New meeting options')}
            aria-label={t('New meeting options')}
            {...menu}
            onClick={toggle}
            onKeyDown={onKeyDown}
          >
            <ChevronDown aria-hidden />
          </button>
        </div>
      )}
      {isOpen && (
        <NewMeetingMenu
          opener={opener}
          isRunning={isRunning}
          isWorking={isWorking}
          onClose={() => setIsOpen(false)}
        />
      )}
    </div>
  )
}

type MenuProps = {
  opener: RefObject<HTMLButtonElement | null>
  isRunning: boolean
  isWorking: boolean
  onClose: () => void
}

/**
 * `text` is also the React key of the entry, so two entries of one menu mustn't read the same.
 */
type Entry = { icon: ReactNode; text: string; disabled?: boolean; choose: () => void }

function NewMeetingMenu({ opener, isRunning, isWorking, onClose }: MenuProps) {
  // `isRunning` matters in the desktop app, where it decides between showing and starting. In a
  // browser `recordHere` doesn't look at it.
  const recordHere = () => newMeeting().recordHere(isRunning)
  const invite = () => app().set({ modal: 'invite-assistant' })
  // In the second list the bot-free and the in-person entry run the same `recordHere`; which of
  // them was chosen isn't passed on.
  const entries: Entry[] = isMobileBrowser
    ? [
        { icon: <Globe aria-hidden />, text: 'Online meeting', choose: invite },
        { icon: <Mic aria-hidden />, text: t('In-person meeting'), choose: recordHere },
        {
          icon: <Phone aria-hidden />,
          text: t('Phone call'),
          // `newMeeting` has no part in a phone call: this just sets a modal.
          choose: () => app().set({ modal: 'phone-calls' }),
        },
      ]
    : [
        {
          icon: <OnlineMeetingIcon />,
          text: t('Online (Bot-free)'),
          disabled: isWorking,
          choose: recordHere,
        },
        { icon: <OnlineMeetingIcon invite />, text: t('Online (Tandelo joins)'), choose: invite },
        { icon: <Mic aria-hidden />, text: t('In-person'), disabled: isWorking, choose: recordHere },
      ]

  return (
    <Menu
      opener={opener}
      className="menu-panel menu-entries new-meeting-menu"
      aria-label={t('New meeting options')}
      onClose={onClose}
    >
      {entries.map(({ icon, text, disabled, choose }) => (
        <button key={text} type="button" role="menuitem" disabled={disabled} onClick={choose}>
          <span className="sign">{icon}</span>
          {text}
        </button>
      ))}
    </Menu>
  )
}
