import { useDeferredValue, useMemo } from 'react'
import type { Meeting } from '#common/records/meeting.ts'
import { usePhoneLayout } from '#renderer/data/platform.ts'
import { t } from '#renderer/data/texts.ts'
import { MeetingEditor } from '#renderer/kit/editors/meeting-editor.tsx'
import { SearchBox } from '#renderer/kit/search-box.tsx'
import { meetings } from '../meetings.ts'
import { useDirectory } from '../people/use-directory.ts'
import { MeetingPlayback, type TranscriptPlayback } from '../playback/meeting-playback.tsx'
import { draftKey } from './draft-key.ts'
import { TranscriptBlock } from './transcript-block.tsx'
import { findPassages } from './transcript-blocks.ts'

type TranscriptProps = {
  meeting: Meeting
  query: string
  onSearch: (query: string) => void
  /** Where the user wants to listen, in seconds. */
  seek?: number
  isShown: boolean
}

/** As many blocks as a tall window shows: they come first, all others a moment later. */
const firstBlocks = 30

/** What was said, beside the recording of it. */
export function Transcript({ meeting, query, onSearch, seek, isShown }: TranscriptProps) {
  const starts = useMemo(() => meeting.utterances?.map(({ start }) => start) ?? [], [meeting.utterances])
  return (
    <MeetingPlayback id={meeting.id} initialSeek={seek} segmentStarts={starts} active={isShown}>
      {(playback) => (
        <div className="transcript-pane">
          <div className="transcript-search soft-edge">
            <SearchBox
              label={t('Search transcript')}
              placeholder={t('Search transcript…')}
              clearLabel={t('Clear transcript search')}
              value={query}
              onChange={({ target }) => onSearch(target.value)}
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
  const { utterances = [] } = meeting
  const { count, blocks } = useMemo(() => findPassages(utterances, query), [utterances, query])
  const first = useMemo(() => blocks.slice(0, firstBlocks), [blocks])
  const shown = useDeferredValue(blocks, first)
  return (
    <>
      {query && <p className="transcript-matches">{t('{{count}} matching passages', { count })}</p>}
      {shown.map((segments) => (
        <TranscriptBlock
          key={segments[0]?.index}
          meeting={meeting}
          segments={segments}
          directory={people}
          activeIndex={
            segments.some(({ index }) => index === playback.activeIndex) ? playback.activeIndex : -1
          }
          seek={playback.available ? playback.seek : undefined}
        />
      ))}
    </>
  )
}

function PlainTranscript({ meeting }: { meeting: Meeting }) {
  const isPhone = usePhoneLayout()
  const { transcript = '' } = meeting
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
