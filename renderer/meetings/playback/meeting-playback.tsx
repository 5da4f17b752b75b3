import { Download, LoaderCircle } from 'lucide-react'
import { type ReactNode, useEffect, useEffectEvent, useMemo, useRef, useState } from 'react'
import { useStore } from 'zustand'
import { useShallow } from 'zustand/shallow'
import { app } from '#renderer/app/app.ts'
import { useApi } from '#renderer/data/account.ts'
import { usePhoneLayout } from '#renderer/data/platform.ts'
import { t, useLocale } from '#renderer/data/texts.ts'
import { inLocale } from '#renderer/kit/dates.ts'
import { StatusLine } from '#renderer/kit/status-line.tsx'
import { useOperation } from '#renderer/kit/use-operation.ts'
import { expiryLabel } from './playback-texts.ts'
import { PlayerFrame } from './player-frame.tsx'
import { createRecordingPlayer, findActiveIndex, type RecordingPlayer } from './recording-player.ts'
import { usePassageOutOfSight } from './use-passage-out-of-sight.ts'
import { findPlayedPassage, scrollToPassage } from './visible-band.ts'
import './playback.css'

/** What the recording tells the transcript beside it. */
export type TranscriptPlayback = {
  /** There is a recording, so a time in the transcript can be jumped to. */
  available: boolean
  /** In seconds, as it is when it is asked for: the transcript isn't drawn anew for every moment. */
  readonly time: number
  /** The passage that is being played; -1 for none. */
  activeIndex: number
  /** That passage is out of sight. */
  showScrollToNow: boolean
  scrollToNow: () => void
  /** Goes to a moment. The transcript shows it at once, unless `isChoice` is false. */
  seek: (seconds: number, isChoice?: boolean) => void
}

type ViewProps = {
  segmentStarts: readonly number[]
  /** The transcript is on view. */
  active: boolean
  children: (playback: TranscriptPlayback) => ReactNode
}

/** A place in the recording. */
export type Moment = { readonly seconds: number }

type PlaybackProps = ViewProps & {
  /** The meeting's. */
  id: string
  /** What the caller wants to hear; another object jumps there, also when it names the same second. */
  moment?: Moment
}

/** A meeting's recording, and the transcript that follows it. */
export function MeetingPlayback(props: PlaybackProps) {
  return <Playback key={props.id} {...props} />
}

function Playback({ id, moment, ...view }: PlaybackProps) {
  const api = useApi()
  const [player] = useState(() => createRecordingPlayer({ id, api }))
  useEffect(() => player.begin(), [player])
  useEffect(() => {
    if (moment) player.seek(moment.seconds, false)
  }, [player, moment])
  return <PlaybackView player={player} {...view} />
}

export function PlaybackView({
  player,
  segmentStarts,
  active,
  children,
}: ViewProps & { player: RecordingPlayer }) {
  useLocale()
  const { isLoading, hasVideo, error } = useStore(
    player.store,
    useShallow(({ isLoading, media, error }) => ({ isLoading, hasVideo: Boolean(media?.video), error })),
  )
  const activeIndex = useStore(player.store, (state) => findActiveIndex(state, segmentStarts))
  const layout = useRef<HTMLDivElement>(null)
  const isPhone = usePhoneLayout()
  const isOutOfSight = usePassageOutOfSight(layout, activeIndex, isPhone)
  useEffect(() => player.setActive(active), [player, active])

  const playback = useMemo<TranscriptPlayback>(
    () => ({
      available: hasVideo,
      get time() {
        return player.store.getState().position
      },
      activeIndex,
      showScrollToNow: isOutOfSight,
      scrollToNow: () => layout.current && scrollToPassage(findPlayedPassage(layout.current)),
      seek: player.seek,
    }),
    [player, hasVideo, activeIndex, isOutOfSight],
  )

  // The room is kept while nobody knows yet, so that the text stands still.
  const hasPlayer = hasVideo || isLoading
  return (
    <div
      ref={layout}
      className={hasPlayer ? 'meeting-playback with-video' : 'meeting-playback'}
      hidden={!active}
    >
      {children(playback)}
      {hasPlayer ? (
        <section className="meeting-player" aria-label={t('Meeting playback')}>
          <PlayerFrame player={player} />
          {hasVideo && !isPhone && <Caption player={player} active={active} />}
        </section>
      ) : (
        error && (
          <StatusLine tone="danger" action={t('Reload recording')} onAction={player.reload}>
            {error}
          </StatusLine>
        )
      )}
    </div>
  )
}

function Caption({ player, active }: { player: RecordingPlayer; active: boolean }) {
  const expiresAt = useStore(player.store, ({ media }) => media?.expires_at ?? '')
  const { busy, error, run } = useOperation(t('Could not download the recording. Please try again.'))
  // The meeting's other tab may hide it.
  const tell = useEffectEvent((error: string) => error && !active && app().showError(error))
  useEffect(() => void tell(error), [error])
  const expiry = expiryLabel(expiresAt)
  return (
    <>
      <p className="player-caption">
        {expiry && (
          <span title={inLocale(expiresAt, { dateStyle: 'medium', timeStyle: 'short' })}>{expiry}</span>
        )}
        <button
          type="button"
          className="button small quiet"
          aria-label={t('Download recording')}
          disabled={busy}
          onClick={() => void run(player.save)}
        >
          {busy ? <LoaderCircle className="turning" aria-hidden /> : <Download aria-hidden />}
          {busy ? t('Downloading…') : t('Download')}
        </button>
      </p>
      {error && <StatusLine tone="danger">{error}</StatusLine>}
    </>
  )
}
