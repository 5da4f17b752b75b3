/*
 * Builds the bots of an account and the jobs that go with them. `makeTeam` turns a number of days
 * into a joining time for each bot and returns the bots under short keys. `makeJobs` needs that
 * very object, because it pairs the bot objects themselves, not copies or ids, with their jobs.
 * Ids are random, so two calls give teams that share no bot.
 */
import { randomUUID } from 'node:crypto'
import type { Bot } from '#common/records/bot.ts'
import type { Job } from '#common/records/job.ts'
import { makeBot } from '../application-api/bots.ts'
import { type Days, iso } from './days.ts'

/** The bots in the order they joined. */
export function makeTeam({ daysAgo }: Days) {
  // A larger `days` means an earlier arrival: 170 for the first bot, 19 for the last. Bots are
  // unpinned unless the third argument says otherwise.
  const join = (days: number, bot: Pick<Bot, 'name' | 'label' | 'description' | 'color'>, pinned = false) => {
    const created_at = iso(daysAgo(days, '09:00'))
    // `pinned_at` follows `pinned`: a pinned bot counts as pinned from the moment it joined, any
    // other holds null.
    return makeBot({ id: randomUUID(), created_at, pinned, pinned_at: pinned ? created_at : null, ...bot })
  }
  // The order of the keys carries meaning, since `Object.values` returns them as written. A new
  // bot goes where its number of days fits, for example 70 between Felix with 80 and Wren with 61.
  return {
    tandelo: join(
      170,
      {
        name: 'Tandelo',
        label: 'Keeps your day in order',
        color: '#a68bfa',
        description: 'Plans the day, prepares meetings and passes work on.',
      },
      true,
    ),
    penny: join(151, {
      name: 'Penny',
      label: 'Receipts and expenses',
      color: '#d8b47c',
      description: 'Files what you spend and closes each month.',
    }),
    nora: join(
      120,
      {
        name: 'Nora',
        label: 'Follows up after meetings',
        color: '#7cbdb5',
        description: 'Turns decisions into messages that get answers.',
      },
      true,
    ),
    scout: join(96, {
      name: 'Scout',
      label: 'Market research',
      color: '#60a886',
      description: 'Reads widely and reports briefly.',
    }),
    felix: join(80, {
      name: 'Felix',
      label: 'Customer e-mail',
      color: '#8fa3dc',
      description: 'Sorts the inbox and drafts kind, clear answers.',
    }),
    wren: join(61, {
      name: 'Wren',
      label: 'Newsletter and website',
      color: '#d58989',
      description: 'Writes the way we talk.',
    }),
    otto: join(44, {
      name: 'Otto',
      label: 'Trips and bookings',
      color: '#79b9cf',
      description: 'Finds the train you would have picked.',
    }),
    ines: join(19, {
      name: 'Ines',
      label: 'Hiring',
      color: '#cf91ce',
      description: 'Reads applications and keeps candidates informed.',
    }),
  }
}

/**
 * Taken from the returned object, so removing a key that `makeJobs` reads becomes a type error
 * there.
 */
export type Team = ReturnType<typeof makeTeam>

/** What the bots do by themselves. */
export function makeJobs(team: Team, mailAccount: { id: string; email: string }): [Bot, Job[]][] {
  // `details` is spread last and so wins over the defaults. With `{}` a job stays enabled and on
  // demand; the newsletter job sets `enabled` to false and keeps its schedule.
  const job = (title: string, instruction: string, details: Partial<Job>): Job => ({
    id: randomUUID(),
    name: title,
    title,
    trigger: 'on-demand',
    instruction,
    enabled: true,
    running: false,
    ...details,
  })
  // Takes any cron schedule, not just daily ones: minute, hour, day of month, month, weekday. "0 8
  // * * 1-5" is 8:00 from Monday to Friday, "0 8 1 * *" is 8:00 on the first of the month. The
  // label is separate text, so both must be changed together.
  const daily = (schedule: string, schedule_label: string) => ({ trigger: 'cron', schedule, schedule_label })
  // Bots without jobs have no pair here, as with `otto` and `ines`, so a reader can't expect to
  // find the whole team in this list.
  return [
    [
      team.tandelo,
      [
        job(
          'Morning briefing',
          'Tell me what today holds and the one thing that matters most.',
          daily('0 8 * * 1-5', 'Weekdays at 8:00 AM'),
        ),
        job(
          'Weekly review',
          'What did we finish, what slipped, and what should I let go of?',
          daily('0 16 * * 5', 'Fridays at 4:00 PM'),
        ),
      ],
    ],
    [
      team.penny,
      [
        job(
          'Close the month',
          'Add up last month by category and send the list to Jonas.',
          daily('0 8 1 * *', 'Monthly on the 1st at 8:00 AM'),
        ),
      ],
    ],
    [
      team.nora,
      [
        job(
          'Chase open actions',
          'Remind people kindly of what is due this week.',
          daily('0 10 * * 2', 'Tuesdays at 10:00 AM'),
        ),
      ],
    ],
    [
      team.scout,
      [
        job(
          'Watch the competition',
          'Check prices and news of Shelfwise, Papertrail and Openbook.',
          daily('0 7 * * 1', 'Mondays at 7:00 AM'),
        ),
        job('Profile a bookshop', 'Give me a one-page profile of a shop before I call it.', {}),
      ],
    ],
    [
      team.felix,
      [
        job('Sort new e-mail', 'Label each message, and draft an answer where a customer asks something.', {
          trigger: 'event',
          triggers: [
            {
              app: 'gmail',
              connected_account_id: mailAccount.id,
              service: 'gmail',
              event: 'new-email',
              account_email: mailAccount.email,
              enabled: true,
              status: 'active',
            },
          ],
        }),
      ],
    ],
    [
      team.wren,
      [
        job('Collect newsletter ideas', 'Look through this month’s meetings for stories worth telling.', {
          ...daily('0 9 20 * *', 'Monthly on the 20th at 9:00 AM'),
          enabled: false,
        }),
      ],
    ],
  ]
}
