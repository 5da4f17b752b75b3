import { memo, useCallback, useMemo, useState } from 'react'
import type { Meeting } from '#common/records/meeting.ts'
import { usePhoneLayout } from '#renderer/data/platform.ts'
import { t } from '#renderer/data/texts.ts'
import { MeetingEditor } from '#renderer/kit/editors/meeting-editor.tsx'
import { SearchBox } from '#renderer/kit/search-box.tsx'
import { useLatest } from '#renderer/kit/use-latest.ts'
import { usePortions } from '#renderer/kit/use-portions.ts'
import { meetings } from '../meetings.ts'
import { useDirectory } from '../people/use-directory.ts'
import { MeetingPlayback, type Moment, type TranscriptPlayback } from '../playback/meeting-playback.tsx'
import { copySpeeches } from './copy-speeches.ts'
import { draftKey } from './draft-key.ts'
import { type BlockProps, TranscriptBlock } from './transcript-block.tsx'
import { findPassages, noBlocks, regroup, type Segment } from './transcript-blocks.ts'
import './transcript.css'

type TranscriptProps = {
  meeting: Meeting
  query: string
  onSearch: (query: string) => void
  /** Where the user wants to listen. */
  moment?: Moment
  isShown: boolean
}

/** As many blocks as a tall window shows: they come first, all others a moment later. */
const firstBlocks = 30

/** What was said, beside the recording of it. */
export function Transcript({ meeting, query, onSearch, moment, isShown }: TranscriptProps) {
  const isPhone = usePhoneLayout()
  const starts = useMemo(() => meeting.utterances?.map(({ start }) => start) ?? [], [meeting.utterances])
  return (
    <MeetingPlayback id={meeting.id} moment={moment} segmentStarts={starts} active={isShown}>
      {(playback) => (
        <div className="transcript-pane" onCopy={copySpeeches}>
          <div className="transcript-search soft-edge">
            <SearchBox
              label={t('Search transcript')}
              placeholder={t('Search transcript…')}
              clearLabel={t('Clear transcript search')}
              value={query}
              onChange={({ target }) => {
                onSearch(target.value)
                // What is found stands below it, where a phone has its keyboard.
                if (isPhone) target.closest('.transcript-search')?.scrollIntoView()
              }}
              onClear={() => onSearch('')}
            />
            {playback.showScrollToNow && (
              <button type="button" className="button" onClick={playback.scrollToNow}>
                {t('Scroll to now')}
              </button>
            )}
          </div>
          {meeting.utterances?.length ? (
            <Passages meeting={meeting} query={query} playback={playback} />
          ) : (
            <PlainTranscript meeting={meeting} />
          )}
        </div>
      )}
    </MeetingPlayback>
  )
}

type PassagesProps = { meeting: Meeting; query: string; playback: TranscriptPlayback }

function Passages({ meeting, query, playback }: PassagesProps) {
  const { people } = useDirectory()
  const { id, title } = meeting
  const utterances = meeting.utterances ?? noUtterances
  /** All that a block needs: whatever else changes in the meeting leaves the blocks as they are. */
  const subject = useMemo(() => ({ id, title }), [id, title])
  // biome-ignore lint/correctness/useExhaustiveDependencies: as it read when the search was typed.
  const former = useMemo(() => utterances, [id, query])
  const { count, blocks } = useMemo(
    // A field that goes while somebody types another speaker would save half a name.
    () => findPassages(utterances, query, former, findOpenSpeaker()),
    [utterances, query, former],
  )
  const latest = useLatest(playback)
  const seek = useCallback((seconds: number) => latest.current.seek(seconds), [latest])
  return (
    <>
      {query && <p className="transcript-matches">{t('{{count}} matching passages', { count })}</p>}
      <Blocks
        meeting={subject}
        blocks={blocks}
        directory={people}
        activeIndex={playback.activeIndex}
        seek={playback.available ? seek : undefined}
      />
    </>
  )
}

const noUtterances: readonly never[] = []

type BlocksProps = Omit<BlockProps, 'segments'> & { blocks: readonly (readonly Segment[])[] }

/** The recording tells of its time several times a second, and only another passage changes anything here. */
const Blocks = memo(function Blocks({ blocks, activeIndex, ...shared }: BlocksProps) {
  const [shown] = usePortions(blocks, firstBlocks)
  const [numbered, setNumbered] = useState(noBlocks)
  // A field that moved into another block would be made anew, and what is typed there be lost.
  if (numbered.blocks !== shown) setNumbered(regroup(numbered, shown, findWrittenPassage()))
  // By their place in the meeting: what a search leaves stays in its part, and is not drawn anew.
  const parts = useMemo(
    () => Map.groupBy(numbered.blocks, (block) => Math.floor(numbered.numberOf(block) / partLength)),
    [numbered],
  )
  return [...parts].map(([part, blocks]) => (
    <div
      key={part}
      className="transcript-part"
      style={{ containIntrinsicHeight: `auto calc(${blocks.length} * var(--block-height))` }}
    >
      {blocks.map((segments) => (
        <TranscriptBlock
          key={numbered.numberOf(segments)}
          segments={segments}
          activeIndex={segments.some(({ index }) => index === activeIndex) ? activeIndex : -1}
          {...shared}
        />
      ))}
    </div>
  ))
})

/** The browser looks at each part for whether it is in view, and into those that are. */
const partLength = 50

/** The number of the passage that has the focus, else NaN. */
const findWrittenPassage = () => indexOf(document.activeElement?.closest('.transcript-fragment'))

/** The number of the first passage of the block whose speaker is being changed, else NaN. */
function findOpenSpeaker() {
  const field = document.querySelector('.transcript-block header [aria-expanded="true"]')
  return indexOf(field?.closest('.transcript-block')?.querySelector('.transcript-fragment'))
}

const indexOf = (passage?: Element | null) => Number(passage?.id.replace('utterance-', ''))

function PlainTranscript({ meeting }: { meeting: Meeting }) {
  const isPhone = usePhoneLayout()
  const transcript = meeting.transcript ?? ''
  if (isPhone) return <p className="meeting-note">{transcript || t('No transcript available.')}</p>
  return (
    <MeetingEditor
      plainText
      draftKey={draftKey(meeting, 'transcript')}
      value={transcript}
      label={t('Meeting transcript')}
      placeholder={t('Click to add a transcript…')}
      maxLength={1_000_000}
      save={(text, replaced) => meetings().changes.saveTranscript(meeting, text, replaced)}
    />
  )
}
