/*
 * Measures how long one large category of the app catalogue takes to open, beside a bare React
 * page that draws the same apps as plain rows. Both figures share one routine: it signs in, opens
 * the bare page and lets the two take turns. A flag chooses between the time until the first rows
 * are painted and the longest task until all rows are there.
 */
import { manyApps } from '#local/service/application-api/app-catalogue.ts'
import type { BareRow } from './bare/page.ts'
import { compare, newPage, openBarePage } from './compare.ts'
import type { Program } from './open-program.ts'

const category = 'Everything else'
/**
 * One more turn is run and thrown away. Of the 8 times kept, the third quickest is the figure.
 */
const rounds = 8

/** From the service's answer until whoever waits can read: a window has room for fewer. */
export const measureCatalogue = (program: Program) => compareCatalogues(program, false)
/** The longest task until all of it stands there. */
export const measureCatalogueTasks = (program: Program) => compareCatalogues(program, true)

async function compareCatalogues(program: Program, longest: boolean) {
  // The same apps give the bare rows and the count to wait for, so both pages draw equally many.
  const apps = manyApps(program.appCount).filter((app) => app.category === category)
  const goal = { selector: '.app-row', count: longest ? apps.length : 30, longest }
  const rows = apps.map(
    ({ slug, name, description, logo }): BareRow => ({
      id: slug,
      words: [name, description, 'Add'],
      picture: logo,
    }),
  )
  const page = await newPage(program)
  await program.signIn(page)
  const bare = await openBarePage(program)
  return compare(
    {
      page,
      async prepare() {
        await page.keyboard.press('Escape')
        await page.getByRole('button', { name: 'Connect apps' }).click()
        await page.getByRole('button', { name: `View all ${category}` }).waitFor()
      },
      measure: () =>
        page.evaluate(
          async ([name, { selector, count, longest }]) => {
            const { until, painted, longestTask } = window.stopwatch
            const shown = () => document.querySelectorAll(selector)
            // Rows that stood there before the click must not count, so the wait also asks that
            // the first of them has left the document. Without any, that condition holds at once.
            const [before] = shown()
            let end = 0
            const opening = async () => {
              document.querySelector<HTMLElement>(`[aria-label="${name}"]`)?.click()
              await until(() => shown().length >= count && !before?.isConnected)
              end = await painted()
            }
            if (longest) return longestTask(opening)
            await opening()
            const answers = performance.getEntriesByType('resource') as PerformanceResourceTiming[]
            // Entries pile up over the rounds, so the last one belongs to this opening. If there
            // is none, the time becomes NaN rather than a wrong number.
            const answer = answers.findLast(({ name }) => name.includes('/plugins?'))
            return end - (answer?.responseEnd ?? Number.NaN)
          },
          [`View all ${category}`, goal] as const,
        ),
    },
    {
      page: bare,
      // Empties the list, so that each round builds its rows anew.
      prepare: () => bare.evaluate(() => window.showRows?.([], '')),
      measure: () =>
        bare.evaluate(
          ([rows, goal]) => window.stopwatch.measureOpening(() => window.showRows?.(rows, 'app-row'), goal),
          [rows, goal] as const,
        ),
    },
    rounds,
  )
}
