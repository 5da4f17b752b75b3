/*
 * Measures the meetings: opening the list, opening a transcript, and typing in the search, each
 * beside a bare React page with the same words. A goal names the rows to wait for, how many, and
 * whether the time or the longest task counts. The program's page signs in to the busy account
 * under a watch on its requests, and each round starts only once these have gone quiet. The bare
 * page takes its rows from the same meetings, so the counts agree on both sides.
 */
import type { BareRow } from './bare/page.ts'
import { compare, newPage, openBarePage, type Subject, watchProcessor } from './compare.ts'
import { busyEmail, type Page, type Program } from './open-program.ts'
import type { Goal } from './stopwatch.ts'

/** A window has room for fewer, so whoever has clicked can read. */
const readable = { count: 30, longest: false }
/**
 * Of 8 times kept, the comparison takes the third quickest; a ninth turn, the first, is thrown
 * away.
 */
const rounds = 8

/* From the click, or the longest task until all of it stands there */

export const measureList = (program: Program) => compareLists(program, readable)
/**
 * The count must be that of all meetings in the account, or the wait would end too early or not at
 * all.
 */
export const measureListTasks = (program: Program) => compareLists(program, { count: 2_000, longest: true })
export const measureTranscript = (program: Program) => compareTranscripts(program, readable)
export const measureTranscriptTasks = (program: Program) =>
  compareTranscripts(program, { count: 3_000, longest: true })

async function compareLists(program: Program, wanted: Omit<Goal, 'selector'>) {
  const goal = { selector: '.meeting-row', ...wanted }
  const { page, untilQuiet } = await openBusyAccount(program)
  const bare = await openBarePage(program)
  return compare(
    {
      page,
      async prepare() {
        // Leaves the meetings, so that the measured click opens the list anew.
        await page.getByRole('button', { name: 'Assistant' }).first().click()
        await untilQuiet()
      },
      measure: () => openList(page, goal),
    },
    {
      page: bare,
      prepare: () => bare.evaluate(() => window.showRows?.([], '')),
      measure: () => showBare(bare, wordsOfMeetings(program), goal),
    },
    rounds,
  )
}

/** The list stands there before, in the program and on the bare page. */
async function compareTranscripts(program: Program, wanted: Omit<Goal, 'selector'>) {
  // Only the state to start from, reached in the preparation, so its time is thrown away.
  const list = { selector: '.meeting-row', count: 2_000, longest: false }
  const goal = { selector: '.transcript-block', ...wanted }
  const { page, untilQuiet } = await openBusyAccount(program)
  const bare = await openBarePage(program)
  return compare(
    {
      page,
      async prepare() {
        await page.getByRole('button', { name: 'Assistant' }).first().click()
        await openList(page, list)
        await untilQuiet()
      },
      measure: () =>
        page.evaluate((wanted) => {
          const { measureOpening, until } = window.stopwatch
          const tab = () => document.querySelector<HTMLElement>('#meeting-tab-transcript')
          return measureOpening(async () => {
            document.querySelector<HTMLElement>('.open-meeting')?.click()
            // The tab exists only once the meeting is open, so the second click has to wait for
            // it. The time runs from the first click and includes both.
            await until(() => tab() !== null)
            tab()?.click()
          }, wanted)
        }, goal),
    },
    {
      page: bare,
      // Puts the list back, so that the bare page too replaces 2,000 rows with the transcript.
      prepare: () => showBare(bare, wordsOfMeetings(program), list),
      measure: () => showBare(bare, wordsOfTranscript(program), goal),
    },
    rounds,
  )
}

/** What the page does for one key of a search that leaves a fifth of the meetings. */
export async function measureSearch(program: Program) {
  const { page, untilQuiet } = await openBusyAccount(program)
  await openList(page, { selector: '.meeting-row', count: 2_000, longest: false })
  const bare = await openBarePage(program)
  // A phone's size, set only after the list was opened at the wide size.
  for (const each of [page, bare]) await each.setViewportSize({ width: 390, height: 844 })
  await page.getByRole('button', { name: 'Search', exact: true }).click()
  await bare.evaluate((rows) => window.showSearch?.(rows, 'meeting-row'), wordsOfMeetings(program))

  const subject = async (page: Page): Promise<Subject> => {
    // Finds the field on both pages, since an input of type search has this role by itself.
    const field = page.getByRole('searchbox')
    const busy = await watchProcessor(page)
    const untilShown = (count: number) =>
      page.evaluate(async (count) => {
        const { until, painted } = window.stopwatch
        // The program keeps the rows that weren't found out of sight, the bare page has none of them.
        const shown = () =>
          [...document.querySelectorAll('.meeting-row')].filter((row) => !row.closest('.missed')).length
        // Asks for the exact number, as the rows shrink from 2,000 to 400 while typing and grow
        // back when the field is emptied.
        await until(() => shown() === count)
        await painted()
      }, count)
    return {
      page,
      async prepare() {
        await field.fill('')
        await untilShown(2_000)
        // Watches the program's page even in the bare page's turn, so neither is measured while
        // the program still loads something.
        await untilQuiet()
      },
      async measure() {
        const text = 'budget'
        const before = await busy()
        for (const key of text) {
          await page.keyboard.press(key)
          await page.evaluate(() => window.stopwatch.painted())
        }
        // Part of the measured work: the last rows may go only after the last key. The sum is
        // shared among the 6 keys, so 60 ms make 10 ms a key.
        await untilShown(400)
        return ((await busy()) - before) / text.length
      },
    }
  }
  return compare(await subject(page), await subject(bare), rounds)
}

async function openBusyAccount(program: Program) {
  const page = await newPage(program)
  // Must come before signing in, or the first requests would go unnoticed.
  const untilQuiet = watchRequests(page)
  await program.signIn(page, busyEmail)
  return { page, untilQuiet }
}

const openList = (page: Page, goal: Goal) =>
  page
    .getByRole('button', { name: 'Meetings', exact: true })
    .evaluate(
      (button: HTMLElement, goal) => window.stopwatch.measureOpening(() => button.click(), goal),
      goal,
    )

/**
 * The goal's selector also gives the class of the rows: ".meeting-row" without its dot is
 * "meeting-row". It must therefore be a single class, or the wait would find nothing.
 */
const showBare = (page: Page, rows: BareRow[], goal: Goal) =>
  page.evaluate(
    ([rows, goal]) =>
      window.stopwatch.measureOpening(() => window.showRows?.(rows, goal.selector.slice(1)), goal),
    [rows, goal] as const,
  )

/** People click on what has come to rest: nothing is on its way that would be drawn anew. */
function watchRequests(page: Page) {
  let latest = 0
  const note = () => {
    latest = performance.now()
  }
  page.on('request', note)
  page.on('requestfinished', note)
  return async () => {
    // Quiet means 400 ms in which no request began or finished; each one starts the wait over. It
    // looks every 50 ms.
    while (performance.now() - latest < 400) await page.waitForTimeout(50)
  }
}

const wordsOfMeetings = ({ meetings }: Program): BareRow[] =>
  meetings.map(({ id, title, participants = [], started_at = '' }) => ({
    id,
    words: [title, participants.join(', '), started_at.slice(0, 10), '30 min'],
  }))

/**
 * Takes the first meeting, so the one with the long transcript has to lead the list. The start in
 * seconds serves as the row's key and must differ between passages; 125 is shown as "2:5".
 */
const wordsOfTranscript = ({ meetings: [longest] }: Program): BareRow[] =>
  (longest?.utterances ?? []).map(({ speaker, start, text }) => ({
    id: `${start}`,
    words: [speaker, `${Math.floor(start / 60)}:${Math.floor(start % 60)}`, text],
  }))
