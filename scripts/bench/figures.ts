import { gzipSync } from 'node:zlib'
import type { Page, Program } from './open-program.ts'
import { sampleMessages } from './sample-messages.ts'
import { installStopwatch } from './stopwatch.ts'

/** What the program takes, and what its yardstick takes in the same run. */
export type Figure = { program: number; yardstick: number; unit: 'ms' | 'kB' }

/** What is measured again and again, each time after the same preparation. */
type Subject = { page: Page; prepare?: () => Promise<unknown>; measure: () => Promise<number> }

/** Whatever else the computer does only adds time, so the quicker runs tell more. */
function lowerQuartile(values: number[]) {
  return values.toSorted((a, b) => a - b)[Math.floor(values.length / 4)] ?? Number.NaN
}

/**
 * Lets program and yardstick take turns, so that whatever slows the computer slows both. The first turn of each is
 * thrown away: in it the browser compiles the code, and may look through the computer's fonts.
 */
async function compare(program: Subject, yardstick: Subject, rounds = 12): Promise<Figure> {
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
  if (process.env.RAW)
    for (const [n, v] of Object.entries(times)) console.error(n, v.map((x) => x.toFixed(0)).join(' ')) // RAW
  return { program: lowerQuartile(times.program), yardstick: lowerQuartile(times.yardstick), unit: 'ms' }
}

/** People click once the page has come to rest, and what was before is no part of what they wait for. */
async function rest(page: Page) {
  await page.waitForTimeout(150)
  await page.requestGC()
}

async function newPage({ browser }: Program) {
  const context = await browser.newContext({ viewport: { width: 1280, height: 840 } })
  const page = await context.newPage()
  await page.addInitScript(installStopwatch)
  return page
}

async function openBarePage(program: Program) {
  const page = await newPage(program)
  await page.goto(program.pages.bare)
  return page
}

const messages = () => sampleMessages(50).map(({ id, content }) => ({ id, content }))

const showBare = (page: Page) =>
  page.evaluate((shown) => window.stopwatch.timeOpening(() => window.show?.(shown)), messages())

const botButton = (page: Page, name: string) =>
  page.getByRole('navigation', { name: 'Bot list' }).getByRole('button', { name })

const openBot = (page: Page, name: string) =>
  botButton(page, name).evaluate((bot: HTMLElement) => window.stopwatch.timeOpening(() => bot.click()))

/** From the answer to the last gate's question until the conversation of before the reload is on the screen. */
export async function measureWarmStart(program: Program) {
  const page = await newPage(program)
  await program.signIn(page)
  await page.evaluate(() => window.stopwatch.firstPaint)
  const bare = await openBarePage(program)
  return compare(
    {
      page,
      async measure() {
        await page.reload()
        return page.evaluate(async () => {
          const painted = await window.stopwatch.firstPaint
          const answers = performance.getEntriesByType('resource') as PerformanceResourceTiming[]
          const gate = answers.find(({ name }) => name.endsWith('/account/provisioning'))
          return painted - (gate?.responseEnd ?? Number.NaN)
        })
      },
    },
    {
      page: bare,
      async measure() {
        await bare.reload()
        return showBare(bare)
      },
    },
  )
}

export async function measureReopening(program: Program) {
  const page = await newPage(program)
  await program.signIn(page)
  await openBot(page, '60 messages')
  const bare = await openBarePage(program)
  return compare(
    {
      page,
      prepare: () => openBot(page, '50 messages'),
      measure: () => openBot(page, '60 messages'),
    },
    { page: bare, prepare: () => showBare(bare), measure: () => showBare(bare) },
  )
}

/** These are more messages than the program keeps rendered, so each round reads all of them anew. */
export async function measurePagingBack(program: Program) {
  const page = await newPage(program)
  await program.signIn(page)
  const bare = await openBarePage(program)
  return compare(
    {
      page,
      async prepare() {
        await openBot(page, '60 messages')
        await openBot(page, '2000 messages')
      },
      measure: () =>
        page.evaluate(() => window.stopwatch.longestTask(() => window.stopwatch.pageBack(2_000))),
    },
    {
      page: bare,
      measure: () =>
        bare.evaluate(
          (shown) =>
            window.stopwatch.longestTask(() => window.stopwatch.timeOpening(() => window.show?.(shown))),
          messages(),
        ),
    },
    5,
  )
}

/** What the page does for one key, with 500 messages on screen and with 5. */
export async function measureTyping(program: Program) {
  const typeInto = async (bot: string, count: number): Promise<Subject> => {
    const page = await newPage(program)
    await program.signIn(page)
    await botButton(page, bot).click()
    await page.evaluate((wanted) => window.stopwatch.pageBack(wanted), count)
    await page.getByRole('textbox', { name: `Message ${bot}` }).click()
    const session = await page.context().newCDPSession(page)
    // Only the time in which the page's thread has the processor.
    await session.send('Performance.enable', { timeDomain: 'threadTicks' })
    const busy = async () => {
      const { metrics } = await session.send('Performance.getMetrics')
      return (metrics.find(({ name }) => name === 'TaskDuration')?.value ?? Number.NaN) * 1000
    }
    return {
      page,
      async measure() {
        const text = 'What a person types'
        const before = await busy()
        for (const key of text) {
          await page.keyboard.press(key)
          await page.evaluate(() => window.stopwatch.painted())
        }
        return ((await busy()) - before) / text.length
      },
    }
  }
  return compare(await typeInto('500 messages', 500), await typeInto('5 messages', 5))
}

/** Compressed JavaScript that a browser fetches until the page is ready. */
async function measureScripts(program: Program, open: (page: Page) => Promise<unknown>) {
  const page = await newPage(program)
  const sizes: Promise<number>[] = []
  page.on('response', (response) => {
    if (response.request().resourceType() !== 'script') return
    sizes.push(response.body().then((body) => gzipSync(body).length / 1000))
  })
  await open(page)
  return (await Promise.all(sizes)).reduce((sum, size) => sum + size, 0)
}

export async function measureSignInScripts(program: Program): Promise<Figure> {
  const { address, pages } = program
  return {
    program: await measureScripts(program, async (page) => {
      await page.goto(address)
      await page.getByLabel('Email address').waitFor()
    }),
    yardstick: await measureScripts(program, (page) => page.goto(pages.signInLibraries)),
    unit: 'kB',
  }
}

export async function measureChatScripts(program: Program): Promise<Figure> {
  return {
    program: await measureScripts(program, async (page) => {
      await program.signIn(page)
      await page.getByRole('textbox', { name: 'Message 50 messages' }).waitFor()
      await page.evaluate(() => window.stopwatch.firstPaint)
    }),
    yardstick: await measureScripts(program, (page) => page.goto(program.pages.chatLibraries)),
    unit: 'kB',
  }
}
