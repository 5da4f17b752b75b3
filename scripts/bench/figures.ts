/*
 * Measures the chat: warm start, reopening a conversation, paging back, typing, and the size of
 * the scripts. The timed figures sign in on a fresh page, bring it to a known state and hand it to
 * the comparison together with a yardstick, mostly the bare page with 50 messages. Clicks and
 * clocks run inside the page through its stopwatch. The script sizes need no rounds and are simply
 * added up.
 */
import { gzipSync } from 'node:zlib'
import { compare, type Figure, newPage, openBarePage, type Subject, watchProcessor } from './compare.ts'
import type { Page, Program } from './open-program.ts'
import { sampleMessages } from './sample-messages.ts'

const messages = () => sampleMessages(50).map(({ id, content }) => ({ id, content }))

const showBare = (page: Page) =>
  page.evaluate((shown) => window.stopwatch.timeOpening(() => window.show?.(shown)), messages())

const botButton = (page: Page, name: string) =>
  page.getByRole('navigation', { name: 'Bot list' }).getByRole('button', { name })

/**
 * Clicks from within the page, so that the way from the test driver to the browser isn't timed.
 */
const openBot = (page: Page, name: string) =>
  botButton(page, name).evaluate((bot: HTMLElement) => window.stopwatch.timeOpening(() => bot.click()))

/** From the answer to the last gate's question until the conversation of before the reload is on the screen. */
export async function measureWarmStart(program: Program) {
  const page = await newPage(program)
  await program.signIn(page)
  // The first visit must have been drawn before the first reload, which is meant to find what that
  // visit left behind.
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
          // Each reload starts a new list of entries, so the first match is this round's. Without
          // one the figure is NaN.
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
  // Visited once beforehand, so that even the first measured click is a return.
  await openBot(page, '60 messages')
  const bare = await openBarePage(program)
  return compare(
    {
      page,
      // Goes to the other conversation first, or the measured click would open what is already
      // open.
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
      // Needs no preparation: the yardstick is the longest task of drawing 50 messages, while the
      // program pages through 2,000.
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
  // Both sides are the program itself, each on its own page and signed in anew; only the number of
  // messages differs. The ratio therefore tells what the other 495 messages add to a key.
  const typeInto = async (bot: string, count: number): Promise<Subject> => {
    const page = await newPage(program)
    await program.signIn(page)
    await botButton(page, bot).click()
    await page.evaluate((wanted) => window.stopwatch.pageBack(wanted), count)
    await page.getByRole('textbox', { name: `Message ${bot}` }).click()
    const busy = await watchProcessor(page)
    return {
      page,
      async measure() {
        const text = 'What a person types'
        const before = await busy()
        for (const key of text) {
          await page.keyboard.press(key)
          // Waits for the paint after each key, so that the work of two keys can't melt into one.
          await page.evaluate(() => window.stopwatch.painted())
        }
        // Processor time, not time passed, so the waiting between keys costs nothing. 38 ms for
        // the 19 characters make 2 ms a key.
        return ((await busy()) - before) / text.length
      },
    }
  }
  // One key takes so little that a dozen rounds would tell as much about chance.
  return compare(await typeInto('500 messages', 500), await typeInto('5 messages', 5), 60)
}

/** Compressed JavaScript that a browser fetches until the page is ready. */
async function measureScripts(program: Program, open: (page: Page) => Promise<unknown>) {
  // A new page has a browser context of its own, so no script comes from an earlier page's cache.
  const page = await newPage(program)
  const sizes: Promise<number>[] = []
  page.on('response', (response) => {
    if (response.request().resourceType() !== 'script') return
    // Compressed here, whatever way the server sent it, and counted in thousands of bytes: 250,000
    // bytes are 250 kB. The promises are kept and awaited once the page is open.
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

/**
 * Ready means that the message field is there and the first paint is done; the yardstick is ready
 * once its page has loaded.
 */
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
