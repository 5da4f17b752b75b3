/*
 * Stacks the video, its last picture, the preview, the controls and the messages in one frame, and
 * decides from the player's state which of them are drawn. Clicks and keys on the frame end in
 * `player.toggle` or bring the controls back; what the video then does returns through the store.
 * The first play is what swaps the large button for the controls.
 */
import { Play } from 'lucide-react'
import { type KeyboardEvent, type MouseEvent, useRef } from 'react'
import { useStore } from 'zustand'
import { useShallow } from 'zustand/shallow'
import { usePhoneLayout } from '#renderer/data/platform.ts'
import { t } from '#renderer/data/texts.ts'
import { LoadingSpinner } from '#renderer/kit/loading-spinner.tsx'
import { PlayerControls } from './player-controls.tsx'
import type { RecordingPlayer } from './recording-player.ts'
import { useFadingControls } from './use-fading-controls.ts'

/** Phones with a player of their own show only that on the whole screen. */
type PhoneVideo = HTMLVideoElement & { webkitEnterFullscreen?: () => void }

/** A recording's picture with all that lies on it. */
export function PlayerFrame({ player }: { player: RecordingPlayer }) {
  // The selector builds a new object each time; compared field by field, it doesn't redraw the
  // frame for every change of position.
  const { address, error, preview, isPlaying, isReady, hasStarted, isBusy } = useStore(
    player.store,
    useShallow((state) => ({
      address: state.media?.video ?? undefined,
      error: state.error,
      preview: state.isUntouched && !state.error ? state.preview : '',
      isPlaying: state.isPlaying,
      isReady: state.isReady,
      hasStarted: state.hasStarted,
      isBusy: state.isLoading || state.isStalled || !(state.isReady || state.error),
    })),
  )
  const frame = useRef<HTMLDivElement>(null)
  // A ref, since nothing drawn depends on it: the press writes it, and the click that follows
  // reads it.
  const lastPointer = useRef('')
  const isPhone = usePhoneLayout()
  const controls = useFadingControls(frame, { isPlaying, isPhone })

  function onKeyDown(event: KeyboardEvent) {
    // Keys on the buttons and the slider bubble up to here. Acting on them as well would toggle
    // twice for Enter on the play button.
    if (event.target !== event.currentTarget || (event.key !== ' ' && event.key !== 'Enter')) return
    // Space would scroll the page as well.
    event.preventDefault()
    // A key that is held down repeats, and would switch between play and pause until it is let go.
    if (!event.repeat) player.toggle()
  }

  /** A finger asks for the controls; a mouse has them already, and plays or pauses. */
  function onClick({ target }: MouseEvent) {
    // Clicks on the controls bubble up too; `.settings` covers the select and the time, which are
    // neither button nor input.
    if (!(target instanceof Element) || target.closest('button, input, .settings')) return
    if (isPhone || lastPointer.current === 'touch') controls.revealForNow()
    else if (isReady) player.toggle()
  }

  function play() {
    // The button goes; the frame takes the same keys.
    frame.current?.focus({ preventScroll: true })
    // The same click still reaches the frame's `onClick`, which passes over it because it comes
    // from a button.
    player.toggle()
  }

  async function toggleFullscreen() {
    const video: PhoneVideo | null | undefined = frame.current?.querySelector('video')
    try {
      // The frame is enlarged rather than the video, so that the controls come along. The video's
      // own way is taken only where the frame has none; with neither, the call throws and ends in
      // the message below.
      if (document.fullscreenElement) await document.exitFullscreen()
      else if (frame.current?.requestFullscreen || !video?.webkitEnterFullscreen)
        await frame.current?.requestFullscreen()
      else video.webkitEnterFullscreen()
    } catch {
      // The store holds this like a failed load, so it shows with the reload button until playing
      // starts or a picture is ready.
      player.fail(t('Fullscreen is unavailable.'))
    }
  }

  return (
    // biome-ignore lint/a11y/useSemanticElements: a fieldset would be a form's.
    <div
      ref={frame}
      className="player-frame"
      role="group"
      aria-label={t('Video player controls')}
      // biome-ignore lint/a11y/noNoninteractiveTabindex: Space and Enter play and pause.
      tabIndex={0}
      onKeyDown={onKeyDown}
      onClick={onClick}
      onPointerDown={({ pointerType }) => {
        lastPointer.current = pointerType
      }}
      {...controls.watching}
    >
      {address && (
        // biome-ignore lint/a11y/useMediaCaption: what is said stands beside it.
        <video ref={player.attach} src={address} aria-label={t('Meeting video')} preload="auto" playsInline />
      )}
      {hasStarted && (
        <canvas ref={player.keepPictureIn} className="last-picture" hidden={isReady || error !== ''} />
      )}
      {preview && <img className="preview" src={preview} alt="" />}
      {isReady && !hasStarted && !error && (
        <button type="button" className="play-recording" aria-label={t('Play recording')} onClick={play}>
          <Play aria-hidden />
        </button>
      )}
      {hasStarted && address && (
        <PlayerControls player={player} isVisible={controls.isVisible} onFullscreen={toggleFullscreen} />
      )}
      {isBusy && <LoadingSpinner label={t('Loading recording')} size={24} />}
      {error && (
        <div className="player-error">
          <p role="alert">{error}</p>
          <button type="button" className="button" onClick={player.reload}>
            {t('Reload recording')}
          </button>
        </div>
      )}
    </div>
  )
}
