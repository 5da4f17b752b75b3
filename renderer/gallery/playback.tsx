import { type ReactElement, useState } from 'react'
import { useApi } from '#renderer/data/account.ts'
import { ColumnPage } from '#renderer/kit/column-page.tsx'
import { TranscriptBlock } from '#renderer/meetings/detail/transcript-block.tsx'
import { findPassages } from '#renderer/meetings/detail/transcript-blocks.ts'
import { PlaybackView } from '#renderer/meetings/playback/meeting-playback.tsx'
import { createRecordingPlayer, type PlayerState } from '#renderer/meetings/playback/recording-player.ts'
import { launch } from './library.tsx'
import { people } from './people.tsx'

const faces = ['#7c8cf5', '#4f9f8f', '#e0925c', '#b57bd6'].map((colour, index) => {
  const [x, y] = [index % 2 ? 480 : 160, index < 2 ? 90 : 270]
  return `<circle cx="${x}" cy="${y - 20}" r="34" fill="${colour}"/><rect x="${x - 60}" y="${y + 24}" width="120" height="66" rx="30" fill="${colour}"/>`
})
const preview = `data:image/svg+xml,${encodeURIComponent(
  `<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 640 360"><path fill="#1e1e22" d="M0 0h640v360H0z"/>${faces.join('')}</svg>`,
)}`

const { utterances = [] } = launch
const starts = utterances.map(({ start }) => start)
const expires_at = new Date(Date.now() + 5 * 86_400_000).toISOString()

/** A player that stands still in some state: its element tells it nothing. */
function Playback(state: Partial<PlayerState>) {
  const api = useApi()
  const [player] = useState(() => {
    const player = createRecordingPlayer({ id: launch.id, api })
    player.store.setState({
      media: { video: 'data:,', expires_at },
      isLoading: false,
      isReady: true,
      preview,
      ...state,
    })
    return { ...player, attach: () => () => {} }
  })
  return (
    <ColumnPage label="Meetings" className="meetings meeting-library">
      <PlaybackView player={player} segmentStarts={starts} active>
        {({ activeIndex, seek }) => (
          <div className="transcript-pane">
            {findPassages(utterances, '').blocks.map((segments) => (
              <TranscriptBlock
                key={segments[0]?.index}
                meeting={launch}
                segments={segments}
                directory={people}
                activeIndex={segments.some(({ index }) => index === activeIndex) ? activeIndex : -1}
                seek={seek}
              />
            ))}
          </div>
        )}
      </PlaybackView>
    </ColumnPage>
  )
}

export const playbackScreens: Record<string, ReactElement> = {
  'playback-before': <Playback />,
  'playback-playing': <Playback hasStarted isPlaying position={18} duration={2520} />,
  'playback-loading': <Playback media={null} isLoading isReady={false} preview="" />,
  'playback-failed': <Playback isReady={false} error="Could not play this recording. Try reloading it." />,
}
