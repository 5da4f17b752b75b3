import type { Meeting } from '#common/records/meeting.ts'
import { speak } from './meetings.ts'

/** What an invited assistant brings back from any meeting. */
export function makeJoinedMeeting(user: string): Pick<Meeting, 'notes' | 'utterances' | 'duration'> {
  const utterances = speak(
    ['Maya Okafor', 'Before everybody leaves: do we show the new window display on Friday or on Monday?'],
    [user, 'Friday. People walk past on Saturday, and I’d like them to see it.'],
    ['Maya Okafor', 'Then I need the posters by Thursday noon. Who calls the printer?'],
    [user, 'I will, right after this.'],
  )
  return {
    utterances,
    duration: Math.ceil(utterances.at(-1)?.end ?? 0),
    notes: [
      '## Decided',
      '',
      '- The new window display opens on **Friday**.',
      '',
      '## Next',
      '',
      '- The posters have to be there by Thursday noon.',
    ].join('\n'),
  }
}
