import type { Page, Program } from './open-program.ts'
import { installStopwatch } from './stopwatch.ts'

/** What the program takes, and what its yardstick takes in the same run. */
export type Figure = { program: number; yardstick: number; unit: 'ms' | 'kB' }

/** What is measured again and again, each time after the same preparation. */
export type Subject = { page: Page; prepare?: () => Promise<unknown>; measure: () => Promise<number> }

/** Whatever else the computer does only adds time, so the quicker runs tell more. */
function lowerQuartile(values: number[]) {
  return values.toSorted((a, b) => a - b)[Math.floor(values.length / 4)] ?? Number.NaN
}

/**
 * Lets program and yardstick take turns, so that whatever slows the computer slows both. The first turn of each is
 * thrown away: in it the browser compiles the code, and may look through the computer's fonts.
 */
export async function compare(program: Subject, yardstick: Subject, rounds = 12): Promise<Figure> {
  const subjects = { program, yardstick }
  const times = { program: [] as number[], yardstick: [] as number[] }
  for (let round = 0; round <= rounds; round += 1) {
    for (const name of ['yardstick', 'program'] as const) {
      const { page, prepare, measure } = subjects[name]
      await prepare?.()
      await rest(page)
      const time = await measure()
      if (round > 0) times[name].push(time)
    }
  }
  return { program: lowerQuartile(times.program), yardstick: lowerQuartile(times.yardstick), unit: 'ms' }
}

/** People click once the page has come to rest, and what was before is no part of what they wait for. */
async function rest(page: Page) {
  await page.waitForTimeout(150)
  await page.requestGC()
}

export async function newPage({ browser }: Program) {
  const context = await browser.newContext({ viewport: { width: 1280, height: 840 } })
  const page = await context.newPage()
  await page.addInitScript(installStopwatch)
  return page
}

export async function openBarePage(program: Program) {
  const page = await newPage(program)
  await page.goto(program.pages.bare)
  return page
}

/** Tells how many milliseconds the page's thread has had the processor so far. */
export async function watchProcessor(page: Page) {
  const session = await page.context().newCDPSession(page)
  await session.send('Performance.enable', { timeDomain: 'threadTicks' })
  return async () => {
    const { metrics } = await session.send('Performance.getMetrics')
    return (metrics.find(({ name }) => name === 'TaskDuration')?.value ?? Number.NaN) * 1000
  }
}
