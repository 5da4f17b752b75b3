/*
 * Draws the consecutive passages of one speaker as a block, with face, name and time above the
 * text. The first segment stands for the whole block: its index, speaker and start feed the
 * header, while each passage is highlighted, played and corrected by its own index and start.
 * Changes of the speaker go through editSpeakers, corrections of the text through saveSegment, and
 * playback through the seek handed in.
 */
import { Fragment, memo } from 'react'
import type { Meeting } from '#common/records/meeting.ts'
import type { Person } from '#common/records/person.ts'
import { usePhoneLayout } from '#renderer/data/platform.ts'
import { t } from '#renderer/data/texts.ts'
import { clockText } from '#renderer/kit/dates.ts'
import { MeetingEditor } from '#renderer/kit/editors/meeting-editor.tsx'
import { PersonAvatar } from '#renderer/kit/person-avatar.tsx'
import { PersonTooltip } from '#renderer/kit/person-tooltip.tsx'
import { meetings } from '../meetings.ts'
import { matchMeetingPerson } from '../rules/people-matching.ts'
import { draftKey } from './draft-key.ts'
import { SpeakerName } from './speaker-name.tsx'
import type { Segment } from './transcript-blocks.ts'

/**
 * memo compares these shallowly, so meeting, segments, directory and seek must keep their identity
 * between renders, or a long transcript is drawn anew as a whole. The -1 serves the same end: when
 * playback moves from passage 7 in one block to passage 8 in the next, only those two blocks get
 * another activeIndex.
 */
export type BlockProps = {
  meeting: Pick<Meeting, 'id' | 'title'>
  segments: readonly Segment[]
  directory: readonly Person[]
  /** The passage that is being played; -1 when it isn't in this block. */
  activeIndex: number
  /** Missing while there is nothing to play. */
  seek?: (seconds: number) => void
}

/** What one person said, until somebody else spoke. */
export const TranscriptBlock = memo(function TranscriptBlock(props: BlockProps) {
  const { meeting, segments, directory, activeIndex, seek } = props
  // An empty block gets index 0, no name and time 0 instead of failing.
  const { index: first = 0, speaker = '', start = 0 } = segments[0] ?? {}
  const time = clockText(start)
  const person = matchMeetingPerson(speaker, directory, meeting.title, meeting.id)
  const { changes } = meetings()

  // Other code finds its way by this markup: showPassage looks for the class transcript-fragment
  // and the id, and transcript.tsx reads a passage's number out of that id and looks for an
  // expanded field in the header. In the header, assigning a name addresses the first passage by
  // index together with the speaker expected there, whereas removing goes by the name alone.
  return (
    <section className="transcript-block">
      <PersonTooltip name={speaker}>
        <span className="speaker-face">
          <PersonAvatar person={person} name={speaker} />
        </span>
      </PersonTooltip>
      <header>
        <SpeakerName
          key={first}
          value={speaker}
          draftKey={draftKey(meeting, `utterance:${first}:speaker`)}
          person={person}
          label={t('Speaker at {{v0}}', { v0: time })}
          save={(name, expected_speaker, chosen) =>
            changes.editSpeakers(meeting.id, {
              operation: 'assign',
              index: first,
              expected_speaker,
              name,
              person_id: chosen?.id,
            })
          }
          onDeleteCurrent={() => changes.editSpeakers(meeting.id, { operation: 'remove', names: [speaker] })}
        />
        {seek ? (
          <button
            type="button"
            className="timestamp"
            aria-label={t('Jump to {{v0}}', { v0: time })}
            onClick={() => seek(start)}
          >
            {time}
          </button>
        ) : (
          <span className="timestamp" role="img" aria-label={t('Timestamp {{v0}}', { v0: time })}>
            {time}
          </span>
        )}
      </header>
      <div className="spoken">
        {segments.map((segment, place) => (
          <Fragment key={segment.index}>
            {place > 0 && ' '}
            <span
              id={`utterance-${segment.index}`}
              className={
                segment.index === activeIndex ? 'transcript-fragment current' : 'transcript-fragment'
              }
            >
              <TranscriptText meeting={meeting} segment={segment} seek={seek} />
            </span>
          </Fragment>
        ))}
      </div>
    </section>
  )
})

type TextProps = Pick<BlockProps, 'meeting' | 'seek'> & { segment: Segment }

/** One passage: a phone plays it when tapped, elsewhere it can be corrected, too. */
function TranscriptText({ meeting, segment, seek }: TextProps) {
  const { index, text, start } = segment
  const isPhone = usePhoneLayout()
  const time = clockText(start)
  // Stays undefined without seek. A phone then shows the bare text, and elsewhere a click does
  // nothing beyond what the editor makes of it.
  const play = seek && (() => seek(start))
  if (isPhone && play)
    return (
      // biome-ignore lint/a11y/useSemanticElements: a button's text stays in a box, and a speech would fall into pieces.
      <span
        role="button"
        tabIndex={0}
        aria-label={t('Jump to {{v0}}: {{v1}}', { v0: time, v1: text })}
        onClick={play}
        onKeyDown={({ key }) => (key === 'Enter' || key === ' ') && play()}
      >
        {text}
      </span>
    )
  if (isPhone) return text
  // The click is caught here as it bubbles up from the editor, so going into a passage to correct
  // it also plays it from its start. The editor's draft key carries the passage's index, which
  // keeps the drafts of one block apart.
  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: the time beside it does the same from the keyboard.
    // biome-ignore lint/a11y/useKeyWithClickEvents: the keys write.
    <span onClick={({ target }) => isInText(target) && play?.()}>
      <MeetingEditor
        compact
        plainText
        draftKey={draftKey(meeting, `utterance:${index}`)}
        value={text}
        label={t('Transcript at {{v0}}', { v0: time })}
        placeholder={t('Edit transcript…')}
        maxLength={20_000}
        save={(to, from) => meetings().changes.saveSegment(meeting.id, segment, to, from)}
      />
    </span>
  )
}

/**
 * Leaves out clicks on whatever else the editor draws around its text. An EventTarget needn't be
 * an Element, and only an Element has closest, hence the first check.
 */
const isInText = (target: EventTarget) =>
  target instanceof Element && target.closest('[role=textbox]') !== null
