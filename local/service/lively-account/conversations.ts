import { randomUUID } from 'node:crypto'
import { referenceText } from '#common/message-text/references.ts'
import type { Bot } from '#common/records/bot.ts'
import type { Meeting } from '#common/records/meeting.ts'
import type { Days } from './days.ts'
import { interviewNotes, marketReport, newsletter, pilotChart } from './files.ts'
import type { Meetings } from './meetings.ts'
import { receiptScenes } from './receipts.ts'
import { bot, me, type Scene } from './script.ts'
import type { Team } from './team.ts'

const mention = ({ id, title, source = '' }: Meeting) =>
  referenceText({ kind: 'meeting', id, title, source, meetingId: '' })

/** What has been said so far, by bot. The last lines are what the list of bots shows. */
export function makeScenes(days: Days, team: Team, { launch, marlowe }: Meetings): [Bot, Scene[]][] {
  const { on, minutesAgo, daysAgo } = days

  const tandelo: Scene[] = [
    [
      on(-6, '08:05'),
      bot(
        'Good morning. A quiet day: only the budget at 9:30. It’s a good one to write the job advert you keep moving.',
      ),
      me('Caught. Can you block an hour for it?', { after: 4 }),
      bot('**11:00 to 12:00** is yours. I’ve told Nora to hold everything that can wait.'),
      me('You’re the best', { after: 58, data: { bot_reaction: { emoji: '😊' } } }),
    ],
    [
      on(-2, '15:20'),
      me(`How did ${mention(marlowe)} go? I had to leave early.`),
      bot(
        [
          'Very well. Three things to take with you:',
          '',
          '1. Orders nearly **tripled in five weeks**, from 42 to 121.',
          '2. Elena wants **gift cards** before November. You promised her an answer by the end of next week.',
          '3. She read a whole novel on a Sunday. Wren would like to quote her.',
        ].join('\n'),
      ),
      me('Do you have that as a picture? I’d like to show Kenji.', { after: 3 }),
      bot('Here it is.', { file: pilotChart, data: { reaction: '😍' } }),
    ],
    [
      on(-1, '16:40'),
      me('What did we leave open in the launch meeting?'),
      bot(
        `Two things from ${mention(launch)}: who answers the phone on **Saturdays**, and whether **old tills** can send their stock. Tom has the second one.`,
      ),
      bot('For the first, how would you like to decide?', {
        kind: 'question',
        data: {
          options: [
            { label: 'Take turns', description: 'Everyone has one Saturday every five weeks' },
            { label: 'Ask Sam', description: 'He offered, for Mondays off' },
            { label: 'Talk about it tomorrow' },
          ],
          allowCustom: true,
        },
      }),
    ],
    [
      minutesAgo(46),
      bot(
        [
          'Here’s your day:',
          '',
          '- **Weekly planning** is next. The plan from yesterday is attached to the invitation.',
          '- Later, coffee with **Maya**. She tried the morning list with two shops and has news.',
          '- **Priya** is waiting for your yes before she tells four shops the price.',
          '',
          'If you only do one thing, answer Priya. It takes a minute and moves four shops.',
        ].join('\n'),
      ),
      me('Done! What would I do without you', { after: 9, data: { bot_reaction: { emoji: '🎉' } } }),
      bot('Probably the same, a little later. Priya has already called the first shop.'),
    ],
  ]

  const nora: Scene[] = [
    [
      on(-8, '10:30'),
      me(
        'After each meeting, please send people what they took on. Short, friendly, no “as per my last e-mail”.',
      ),
      bot(
        'Gladly. I’ll write it, you glance at it, I send it. After a week you can tell me to skip the glancing.',
      ),
    ],
    [
      on(-1, '10:50'),
      bot(
        [
          `From ${mention(launch)}, ready to send:`,
          '',
          '> Hi Tom, thanks for today. You’re finding out which old tills can send their stock. Would the day after tomorrow work?',
          '',
          '> Hi Priya, the price is €60 a month. Could you tell the four shops that are waiting?',
        ].join('\n'),
      ),
      me('Both good, send them', { after: 6 }),
      bot('Sent. Tom says yes, with a thumbs up.', { after: 12 }),
      bot('', {
        kind: 'bot_exchange',
        after: 2,
        data: { peer_bot: team.scout.id, peer_session: '', peer_name: team.scout.name, direction: 'sent' },
      }),
    ],
    [
      minutesAgo(18),
      bot('Tom found the manual of Hannah’s till. It **can** send its stock, with a €15 cable.'),
      bot('Shall I tell Hannah, or would you like to? It’s good news, and she’s waiting for it.'),
    ],
  ]

  const scout: Scene[] = [
    [
      on(-10, '13:15'),
      me('Who else sells software to independent bookshops, and what do they charge?'),
      bot('I’ll read around and come back this afternoon. You can close this, I work in the background.'),
      bot(
        [
          'Three names matter: **Shelfwise**, **Papertrail** and **Openbook**.',
          '',
          '| | Monthly fee | Share of sales |',
          '|---|---:|---:|',
          '| Shelfwise | €49 | none |',
          '| Papertrail | none | 8% |',
          '| Openbook | €120 | 2% |',
          '',
          'The gap is in the middle: one fair fee, and stock that counts itself.',
        ].join('\n'),
        { after: 94 },
      ),
      bot('', { kind: 'file', file: marketReport }),
      me('This is excellent', { after: 21, data: { bot_reaction: { emoji: '🙏' } } }),
    ],
    [
      minutesAgo(215),
      bot(
        'Papertrail raised its share from 8% to **10%** today. Two shop owners are complaining about it in public. Good week to call them.',
      ),
    ],
  ]

  const felix: Scene[] = [
    [
      on(-4, '09:20'),
      me('Can you take the first look at customer e-mail from now on?'),
      bot('Happily. I need to see the inbox first.', {
        kind: 'connection',
        data: {
          name: 'Gmail',
          toolkit: 'gmail',
          description: 'Read, sort and draft e-mail.',
          connected: true,
        },
      }),
      me('Connected', { after: 2 }),
      bot(
        'Thank you. **23 messages**, 9 of them need an answer. I’ve drafted all nine, nothing leaves without you.',
        { after: 7 },
      ),
    ],
    [
      minutesAgo(132),
      bot('Four new ones since last night. Three were quick, the drafts are ready.'),
      bot('The fourth is from a shop in Ghent: *“Do you speak Dutch? We’d start tomorrow.”*'),
      bot('I could answer in Dutch and offer a call with Priya. Would you like that?'),
    ],
  ]

  const wren: Scene[] = [
    [
      on(-3, '17:05'),
      me('We need a newsletter that doesn’t sound like one.'),
      bot('Then let’s not start with us. Start with Elena’s Sunday.'),
      bot('', { kind: 'file', file: newsletter, after: 6 }),
      me('I got goosebumps. One thing: can it be a little shorter?', { after: 15 }),
      bot('Cut by a third. The novel stays.', { after: 3, data: { reaction: '❤️' } }),
    ],
  ]

  const otto: Scene[] = [
    [
      on(-5, '12:10'),
      me('I need to be in Hamburg at eleven, the day after tomorrow. Not too early, please.'),
      bot('Which one feels right?', {
        kind: 'question',
        id: randomUUID(),
        data: {
          options: [
            { label: '8:06, arrives 9:53', description: '€39.90, time for a coffee there' },
            { label: '9:06, arrives 10:52', description: '€29.90, a short walk and you’re on time' },
          ],
        },
      }),
    ],
    [
      on(-5, '12:14'),
      me('9:06, arrives 10:52'),
      bot('Good choice. The site wants you to confirm the payment yourself.', {
        kind: 'browser_handoff',
        data: { handoff_id: randomUUID(), status: 'done' },
      }),
      bot('Booked: **9:06, coach 7, seat 42**, by the window. The ticket is in your calendar.', { after: 4 }),
    ],
  ]
  const [question, reply] = [otto[0]?.[2], otto[1]?.[1]]
  if (typeof question === 'object' && typeof reply === 'object') reply.reply_to = question.id

  const ines: Scene[] = [
    [
      on(-2, '09:40'),
      me('The advert for customer success is out. Can you read what comes in?'),
      bot('I’ll read every application in full and answer each person within a day, also when it’s a no.'),
      bot('Here’s what I’d ask in the first interview.', { file: interviewNotes, after: 11 }),
    ],
    [
      daysAgo(1, '18:10'),
      bot('**14 applications** so far. Three stand out. Whom would you like to meet?', {
        kind: 'question',
        data: {
          options: [
            { label: 'Amara Diallo', description: 'Ran a bookshop for six years' },
            { label: 'Ben Carter', description: 'Built a support team from zero' },
            { label: 'Lea Novak', description: 'Speaks five languages, Dutch among them' },
          ],
          multiSelect: true,
        },
      }),
    ],
  ]

  return [
    [team.tandelo, tandelo],
    [team.penny, receiptScenes(days)],
    [team.nora, nora],
    [team.scout, scout],
    [team.felix, felix],
    [team.wren, wren],
    [team.otto, otto],
    [team.ines, ines],
  ]
}

/** What Nora and Scout said to each other. */
export const exchangeLines = (team: Team): [Bot, string][] => [
  [team.nora, 'Tom is looking into old tills. Have you seen a list of which models can send their stock?'],
  [
    team.scout,
    'Yes, a forum of shop owners keeps one. The model from 2011 is on it, with a note: **needs a serial cable**.',
  ],
  [team.nora, 'Perfect. I’ll pass it on to Tom so he doesn’t have to search.'],
]
