/*
 * Draws the buttons, slider and settings for a recording from the player's store, and hands each
 * action back to the player. Nothing here touches the video: the player changes the store, and the
 * store redraws the controls. Only the place that is read out for the slider is kept here.
 */
import { Maximize, Pause, Play, RotateCcw, RotateCw, Volume2, VolumeX } from 'lucide-react'
import { useState } from 'react'
import { useStore } from 'zustand'
import { t } from '#renderer/data/texts.ts'
import { IconButton } from '#renderer/kit/icon-button.tsx'
import { playbackClock } from './playback-texts.ts'
import type { RecordingPlayer } from './recording-player.ts'

/**
 * The select shows the store's speed, so the one a player starts with, 1.25, has to be among
 * these.
 */
const speeds = [0.5, 0.75, 1, 1.25, 1.5, 2]

type ControlsProps = { player: RecordingPlayer; isVisible: boolean; onFullscreen: () => void }

/** What a recording is played with, laid over its picture. */
export function PlayerControls({ player, isVisible, onFullscreen }: ControlsProps) {
  // Without a selector this is drawn anew at every change of the store, so `position` in the
  // 10-second jumps is the latest one drawn; `seek` keeps their result within the recording.
  const { position, duration, isPlaying, isMuted, isReady, speed } = useStore(player.store)
  const [heard, whole] = [playbackClock(position), playbackClock(duration)]
  // An unknown duration is 0; 1 in its place keeps `--played` from dividing 0 by 0.
  const length = duration || 1
  /** Where the user took or left the slider: read out every second, the time would talk over the recording. */
  const [chosen, setChosen] = useState<number>()

  /** What can't be used for a moment keeps the focus: a new source comes every few minutes. */
  const whenReady = (act: () => void) => ({ 'aria-disabled': !isReady, onClick: () => isReady && act() })

  return (
    <div className={isVisible ? 'player-controls' : 'player-controls resting'}>
      <div className="transport">
        <IconButton title={t('Back 10 seconds')} {...whenReady(() => player.seek(position - 10))}>
          <RotateCcw aria-hidden />
        </IconButton>
        <IconButton
          className="play"
          title={isPlaying ? t('Pause') : t('Play')}
          aria-label={isPlaying ? t('Pause recording') : t('Play recording')}
          {...whenReady(player.toggle)}
        >
          {isPlaying ? <Pause aria-hidden /> : <Play aria-hidden />}
        </IconButton>
        <IconButton title={t('Forward 10 seconds')} {...whenReady(() => player.seek(position + 10))}>
          <RotateCw aria-hidden />
        </IconButton>
      </div>
      <input
        type="range"
        className="recording-position"
        aria-label={t('Recording position')}
        aria-valuetext={t('{{v0}} of {{v1}}', { v0: playbackClock(chosen ?? position), v1: whole })}
        aria-disabled={!isReady}
        min={0}
        max={length}
        step={0.1}
        value={Math.min(position, length)}
        style={{ '--played': `${(100 * Math.min(position, length)) / length}%` }}
        onFocus={() => setChosen(position)}
        onBlur={() => setChosen(undefined)}
        onChange={({ target }) => {
          // `aria-disabled` doesn't stop the slider from moving as `disabled` would. Nothing is
          // stored here, so React puts it back to the store's position.
          if (!isReady) return
          // Focused at 61 seconds, the slider says 1:01 while the recording plays on, until it is
          // moved or left.
          setChosen(target.valueAsNumber)
          // `seek` stores the position before the video has got there, so the thumb stays where it
          // was dragged.
          player.seek(target.valueAsNumber)
        }}
      />
      <div className="settings">
        <span className="position">
          {heard} / {whole}
        </span>
        <select
          aria-label={t('Playback speed')}
          value={speed}
          onChange={({ target }) => player.setSpeed(Number(target.value))}
        >
          {speeds.map((speed) => (
            <option key={speed} value={speed}>
              {speed}×
            </option>
          ))}
        </select>
        <IconButton
          className="small"
          title={isMuted ? t('Unmute') : t('Mute')}
          aria-label={isMuted ? t('Unmute recording') : t('Mute recording')}
          onClick={() => player.setMuted(!isMuted)}
        >
          {isMuted ? <VolumeX aria-hidden /> : <Volume2 aria-hidden />}
        </IconButton>
        <IconButton
          className="small"
          title={t('Fullscreen')}
          aria-label={t('Fullscreen recording')}
          onClick={onFullscreen}
        >
          <Maximize aria-hidden />
        </IconButton>
      </div>
    </div>
  )
}
