/*
 * Two alternative footers for the remote screen: a button that asks for control, and a row that
 * pastes, finishes and toggles the keyboard. Both read their state from the screen's and the
 * session's stores and hand each action to the screen or the keyboard, so they keep no state of
 * their own. The keyboard comes in as an object because the text field behind it belongs to the
 * parent.
 */
import { Check, Clipboard, Keyboard, Undo2 } from 'lucide-react'
import type { MouseEvent } from 'react'
import { useStore } from 'zustand'
import { IconButton } from '#renderer/kit/icon-button.tsx'
import { LoadingSpinner } from '#renderer/kit/loading-spinner.tsx'
import type { BrowserScreen } from './browser-screen.ts'
import type { BrowserSession } from './browser-session.ts'

type ControlsProps = {
  screen: BrowserScreen
  session: BrowserSession
  /** The phone's own */
  keyboard: { isUp: boolean; show: () => void; hide: () => void }
}

export function TakeControl({ screen, session, keyboard }: ControlsProps) {
  const isReady = useStore(screen.store, ({ isReady }) => isReady)
  const isBusy = useStore(session.store, ({ isBusy }) => isBusy)
  // A busy session disables the button in any case, but the spinner waits for a ready screen: busy
  // and not ready still reads 'Take Control'.
  const isTaking = isBusy && isReady
  return (
    <button
      type="button"
      className="button primary large"
      disabled={!isReady || isBusy}
      aria-busy={isTaking}
      onClick={async () => {
        // A phone shows its keyboard only within the tap.
        keyboard.show()
        // The keyboard went up before the answer was known, so a refusal takes it down again.
        if (!(await screen.take())) keyboard.hide()
      }}
    >
      {isTaking && <LoadingSpinner size={20} />}
      {isTaking ? 'Taking control' : 'Take Control'}
    </button>
  )
}

type ControlButtonsProps = ControlsProps & { onClose: () => void }

/** None of them takes the focus, so the keyboard stays where it is. */
export function ControlButtons({ screen, session, keyboard, onClose }: ControlButtonsProps) {
  const hasPasted = useStore(screen.store, ({ hasPasted }) => hasPasted)
  const { isBusy, isFinishing, hasFinished } = useStore(session.store)
  // Cancelling mousedown keeps the browser from moving the focus to the button; the click still
  // comes.
  const keepFocus = (event: MouseEvent) => event.preventDefault()
  return (
    <>
      <IconButton
        title={hasPasted ? 'Pasted' : 'Paste from Phone'}
        disabled={hasFinished}
        onMouseDown={keepFocus}
        onClick={screen.paste}
      >
        {hasPasted ? <Check aria-hidden /> : <Clipboard aria-hidden />}
      </IconButton>
      <button
        type="button"
        className="button primary large"
        disabled={isBusy || isFinishing}
        aria-busy={isFinishing}
        onMouseDown={keepFocus}
        onClick={async () => {
          // Closes on a truthy answer only; after any other the view stays.
          if (await screen.finish()) onClose()
        }}
      >
        {isFinishing ? <LoadingSpinner size={20} /> : <Undo2 aria-hidden />}
        I’m done
      </button>
      <IconButton
        title={keyboard.isUp ? 'Hide keyboard' : 'Show keyboard'}
        disabled={hasFinished}
        onMouseDown={keepFocus}
        onClick={keyboard.isUp ? keyboard.hide : keyboard.show}
      >
        <Keyboard aria-hidden />
      </IconButton>
    </>
  )
}
