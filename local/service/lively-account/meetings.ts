import { randomUUID } from 'node:crypto'
import type { ActionItem } from '#common/records/action-item.ts'
import type { Meeting, Utterance } from '#common/records/meeting.ts'
import type { Person } from '#common/records/person.ts'
import { type Days, iso } from './days.ts'
import type { People } from './people.ts'

/** Speakers take turns; how long each speaks follows from what they say. */
export function speak(...lines: [speaker: string, text: string][]): Utterance[] {
  let time = 4
  return lines.map(([speaker, text]) => {
    const start = time
    time += Math.max(3, text.length / 14)
    return { speaker, text, start: Math.round(start * 10) / 10, end: Math.round(time * 10) / 10 }
  })
}

export function makeMeetings({ on }: Days, people: People, self: Person) {
  const { maya, tom, priya, jonas, sam, elena, hannah, kenji } = people
  const meeting = (
    title: string,
    started: number,
    minutes: number,
    source: string,
    notes: string[],
    utterances: Utterance[],
  ): Meeting => ({
    id: randomUUID(),
    title,
    started_at: iso(started),
    status: 'ready',
    processing_stage: 'ready',
    source,
    duration: minutes * 60,
    notes: notes.join('\n'),
    utterances,
    avatar: organizerOf(utterances),
  })
  /** Whoever isn't the user and spoke first. */
  function organizerOf(utterances: Utterance[]) {
    const guests = Object.values(people)
    const first = utterances.find(({ speaker }) => guests.some(({ name }) => name === speaker))
    const person = guests.find(({ name }) => name === first?.speaker)
    return (
      person && { name: person.name, email: person.email ?? '', person_id: person.id, source: 'organizer' }
    )
  }
  return {
    launch: meeting(
      'Launch plan',
      on(-1, '10:00'),
      42,
      'google_meet',
      [
        '## Decided',
        '',
        '- We open to **ten shops first**, not to everyone.',
        '- The morning list is the first thing a shop sees.',
        '- One price: **€60 a month**, no share of sales.',
        '',
        '## Still open',
        '',
        '- Who answers the phone on Saturdays?',
        '- Tom checks whether old till systems can send stock by themselves.',
      ],
      speak(
        [self.name, 'Thanks for making time. I’d like to leave with a plan and a price.'],
        [tom.name, 'The app is ready for ten shops. For a hundred I’d want two more weeks.'],
        [maya.name, 'Ten is good. We can visit each one and watch how the first morning goes.'],
        [priya.name, 'I have seven who said yes, and four who are waiting for a price.'],
        [self.name, 'Then let’s talk about the price. Jonas worked out what sixty euros would mean.'],
        [maya.name, 'Sixty, and we never touch their sales. That’s a sentence people remember.'],
        [priya.name, 'The four who are waiting will like it. Two of them asked whether we take a cut.'],
        [self.name, 'We don’t, and that belongs on the first page.'],
        [tom.name, 'One worry: the older tills. I’ll find out this week whether they can send stock.'],
        [maya.name, 'Hannah’s till is from 2011. If it works there, it works anywhere.'],
        [tom.name, 'Then I’ll start with hers.'],
        [priya.name, 'And somebody has to pick up the phone on Saturdays. That’s when shops are busy.'],
        [
          self.name,
          'Good point, let’s keep that open. So: ten shops first, and everyone else when they’re happy.',
        ],
      ),
    ),
    marlowe: meeting(
      'Marlowe Books: five weeks in',
      on(-2, '14:30'),
      31,
      'zoom',
      [
        '## How it’s going',
        '',
        'Elena no longer counts stock on Sundays. Orders went from **42 to 121 a week**.',
        '',
        '## She would like',
        '',
        '- Gift cards before December',
        '- A way to mark signed copies',
        '',
        '> “I read a whole novel on a Sunday. In my own shop.”',
      ],
      speak(
        [self.name, 'Elena, it’s been five weeks. How are your Sundays?'],
        [
          elena.name,
          'Quiet! I read a whole novel on a Sunday. In my own shop. I’d forgotten what that’s like.',
        ],
        [priya.name, 'That’s lovely to hear. Is there anything that still gets in your way?'],
        [elena.name, 'Gift cards. People start asking in November, and I write them by hand.'],
        [elena.name, 'And signed copies. I need to see which ones are signed without opening the box.'],
        [self.name, 'Both make sense. I’ll come back to you on gift cards by the end of next week.'],
      ),
    ),
    design: meeting(
      'Design review: the morning list',
      on(-3, '11:00'),
      28,
      'google_meet',
      [
        '## Decided',
        '',
        '- One list, three groups: **order, shelve, call back**.',
        '- No numbers in red. Nobody needs that at eight in the morning.',
        '',
        '## Next',
        '',
        '- Maya tries it with two shops.',
      ],
      speak(
        [maya.name, 'I have two versions. This one shows everything, this one shows what to do.'],
        [tom.name, 'The second. I understood it before you finished the sentence.'],
        [self.name, 'Me too. Can we lose the red numbers? They make me nervous.'],
        [maya.name, 'Gladly. I’ll test it with Elena and Hannah this week.'],
      ),
    ),
    budget: meeting(
      'Budget for next quarter',
      on(-5, '09:30'),
      36,
      'teams',
      [
        '## Decided',
        '',
        '- We hire **one person for customer success** now, the second in spring.',
        '- Travel stays as it is.',
        '',
        '| | Planned | Last quarter |',
        '|---|---:|---:|',
        '| People | €148,000 | €131,000 |',
        '| Software | €6,200 | €5,900 |',
        '| Travel | €4,000 | €4,350 |',
      ],
      speak(
        [jonas.name, 'We have eleven months of money if nothing changes, fourteen with the ten shops.'],
        [self.name, 'Does that hold if we hire somebody for customer success now?'],
        [jonas.name, 'It does for one. For two I’d wait until spring.'],
      ),
    ),
    readingRoom: meeting(
      'First call with The Reading Room',
      on(-7, '16:00'),
      24,
      'zoom',
      [
        'Hannah runs two shops and a café. She counts stock in a notebook and is tired of it.',
        '',
        '- Wants to start **after the school holidays**',
        '- Her till is from 2011: check with Tom',
      ],
      speak(
        [hannah.name, 'I’ll be honest, I’ve tried three of these. They all wanted me to change how I work.'],
        [self.name, 'What would have to be true for the fourth one to stay?'],
        [hannah.name, 'It has to work with my till. It’s from 2011, and it’s not going anywhere.'],
      ),
    ),
    investor: meeting(
      'Catch-up with Kenji',
      on(-9, '17:00'),
      33,
      'google_meet',
      [
        'Kenji likes the focus on one kind of shop. He asks for **three numbers each month**: shops, weekly orders, shops that left.',
      ],
      speak(
        [
          kenji.name,
          'Don’t send me a deck. Send me three numbers, every month, and tell me what worries you.',
        ],
        [self.name, 'I can do that. Right now it’s the old tills that worry me.'],
      ),
    ),
    /** The connection broke before it could be recorded. */
    supplier: {
      id: randomUUID(),
      title: 'Till makers, first call',
      started_at: iso(on(-3, '15:30')),
      status: 'failed',
      source: 'zoom',
      participants: [self.name, tom.name],
    } satisfies Meeting,
    train: meeting(
      'Saturday plans',
      on(-46, '11:15'),
      9,
      'phone_call',
      ['Sam takes the phone on the **first two Saturdays**. Then we look at how many people call.'],
      speak(
        [sam.name, 'I can do the first two Saturdays. After that I’d like to see how many call.'],
        [self.name, 'Good. If it’s fewer than five, we’ll put a form there instead.'],
      ),
    ),
    support: meeting(
      'Support, one month in',
      on(-12, '13:00'),
      22,
      'desktop',
      ['Most questions are about the first day. A **two-minute video** would answer half of them.'],
      speak(
        [sam.name, 'Six out of ten questions come on day one, and they’re nearly all the same.'],
        [self.name, 'Then let’s answer them before they’re asked. Would a short video do it?'],
        [sam.name, 'Two minutes, no music. I’ll write it down and Wren can polish it.'],
      ),
    ),
  }
}

export type Meetings = ReturnType<typeof makeMeetings>

export function makeActionItems(
  { on, dueOn }: Days,
  people: People,
  self: Person,
  meetings: Meetings,
): ActionItem[] {
  const item = (
    content: string,
    who: Person,
    due: number | undefined,
    meeting?: Meeting,
    details: Partial<ActionItem> = {},
  ): ActionItem => ({
    id: randomUUID(),
    content,
    description: '',
    due_date: due === undefined ? '' : dueOn(due),
    assignee: who.name,
    assignee_person_id: who.id,
    completed: false,
    created_at: meeting?.started_at ?? iso(on(-1, '09:00')),
    ...(meeting && {
      meeting_id: meeting.id,
      meeting_title: meeting.title,
      meeting_source: meeting.source,
      source_start: 24,
    }),
    ...details,
  })
  const { launch, marlowe, design, budget, readingRoom, support } = meetings
  return [
    item('Tell the four waiting shops the price', people.priya, 0, launch),
    item('Find out which old tills can send their stock', people.tom, 2, launch, {
      description: 'Start with the model that **The Reading Room** uses. It’s from 2011.',
    }),
    item('Decide who answers the phone on Saturdays', self, 1, launch),
    item('Get back to Elena about gift cards', self, 5, marlowe, {
      description: 'She needs them before people ask in November.',
    }),
    item('Try the morning list with two shops', people.maya, 3, design),
    item('Send the job advert to Jonas for a last look', self, -1, budget),
    item('Ask Hannah for a photo of her till', people.sam, -2, readingRoom, { completed: true }),
    item('Write down the ten questions of the first day', people.sam, 4, support),
    item('Renew the train card', self, 8),
  ]
}
