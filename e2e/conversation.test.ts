/*
 * Tests conversations with bots from the user's side, chiefly that each message is delivered once
 * and shown in its place, whether offline, cut off, still loading or open in two tabs. The helpers
 * do the typing and find a message among the requests that the service recorded, so a test can
 * compare what the page says with what was really sent. `service.next` breaks or holds a request
 * that comes later, and `release` lets a held one go.
 */
import type { Page } from 'playwright-core'
import { expect, test } from 'vitest'
import type { RecordedRequest } from '#local/service/contract.ts'
import { signIn, signInThroughBrowser, startDesktopApp, startWebApp } from './open-page.ts'

const file = (name: string) => ({ name, mimeType: 'text/plain', buffer: Buffer.from(`Contents of ${name}`) })

const transcriptOf = (page: Page) => page.getByRole('region', { name: 'Conversation transcript' })
/**
 * Fits only the file input that takes several files of any type, not one that is limited by
 * `accept`.
 */
const choosers = 'input[type="file"][multiple]:not([accept])'

async function write(page: Page, text: string) {
  // Puts the focus into the box, then types key by key, so that `#` and `@` open their lists as
  // they do for a user.
  await page.getByRole('textbox', { name: /^Message/ }).click()
  await page.keyboard.type(text)
}

/**
 * Finds the POST requests whose body contains the text, in the order they were recorded. A missing
 * body becomes an empty string, because `JSON.stringify(undefined)` gives undefined and `includes`
 * would throw. The search runs over JSON, so a text with quotes or line breaks wouldn't be found.
 */
const posts = (requests: RecordedRequest[], text: string) =>
  requests.filter(({ method, body }) => method === 'POST' && JSON.stringify(body ?? '').includes(text))

/**
 * Gives back a signed-in page, just as `openDesktopApp` does, so one test body can run in both
 * apps.
 */
async function openWebApp() {
  const { service, openPage } = await startWebApp()
  const page = await openPage()
  await signIn(page, service)
  return page
}

async function openDesktopApp() {
  const { service, app, page } = await startDesktopApp()
  await signInThroughBrowser(page, service, app)
  return page
}

test.each([
  ['web', openWebApp],
  ['desktop', openDesktopApp],
])(
  'in the %s app a user writes to a bot, watches it work, answers it, and finds it all again',
  async (_, open) => {
    const page = await open()
    const transcript = transcriptOf(page)
    await page.getByRole('button', { name: /^Otto/ }).click()

    await page.locator(choosers).setInputFiles(file('Travel policy.txt'))
    await write(page, 'Please read this for #')
    // The `#` typed last has opened a list. Choosing from it puts a link into the message, which
    // is looked for after sending.
    await page.getByRole('option', { name: 'Launch plan' }).first().click()
    await page.keyboard.press('Enter')
    await transcript.getByRole('link', { name: 'Launch plan' }).waitFor()
    await transcript.getByText('Reading what you sent').waitFor()
    await transcript.getByText('I’ve read Travel policy.txt.').waitFor()
    await transcript.getByRole('button', { name: 'Download Travel policy.txt' }).waitFor()

    await write(page, 'Book me a train')
    await page.keyboard.press('Enter')
    await transcript.getByText('Checking your calendar').waitFor()
    await transcript.getByRole('button', { name: /10:06, arrives 11:53/ }).click()
    // A locator is evaluated at each use, so this one still finds the reply after the reload
    // below.
    const answer = transcript
      .getByRole('article', { name: 'Otto reply' })
      .filter({ hasText: 'The 10:06 it is.' })
    await answer.getByText('it’s in your calendar').waitFor()
    // The reply must also be announced in a status region, for those who can't see the transcript
    // change.
    await page
      .getByRole('status')
      .filter({ hasText: /Message from Otto: .*The 10:06 it is/ })
      .waitFor()

    await answer.hover()
    await answer.getByRole('button', { name: 'Add reaction' }).click()
    await page.getByRole('button', { name: '👍' }).click()
    await answer.getByRole('img', { name: 'You reacted 👍' }).waitFor()

    const articles = transcript.getByRole('article')
    const before = await articles.allInnerTexts()
    await page.reload()
    // Waits for the reaction before the texts are read again, or a transcript that is still
    // loading would be compared with the full one.
    await answer.getByRole('img', { name: 'You reacted 👍' }).waitFor()
    expect(await articles.allInnerTexts()).toEqual(before)
  },
)

test('what is written offline goes out by itself, and only what may have arrived asks its user', async () => {
  const { service, openPage } = await startWebApp()
  const page = await openPage()
  const transcript = transcriptOf(page)
  await signIn(page, service)
  await page.getByRole('button', { name: /^Otto/ }).click()
  // The history must be there before the network goes, since it couldn't be loaded afterwards.
  await transcript.getByText('Booked: 9:06').waitFor()

  await page.context().setOffline(true)
  const offline = ['Anything new?', 'And tomorrow?']
  for (const text of offline) {
    await write(page, text)
    await page.keyboard.press('Enter')
    await transcript.getByRole('article').filter({ hasText: text }).waitFor()
  }
  expect(await transcript.locator('.working-indicator').count(), 'nobody answers what hasn’t left').toBe(0)
  const sending = transcript.getByText('Sending…')
  await sending.waitFor()
  await page.context().setOffline(false)
  // Gives a list of statuses for each text. `[[200], [200]]` therefore means that both were sent
  // exactly once and accepted, with no second try that a user wouldn't notice.
  const arrived = () => offline.map((text) => posts(service.requests(), text).map(({ status }) => status))
  await expect.poll(arrived).toEqual([[200], [200]])
  await sending.waitFor({ state: 'detached' })
  expect(await transcript.getByRole('alert').count()).toBe(0)

  // The page can't know how far a request came that the network cut.
  service.next('POST /bots/:bot/messages', { drop: 'request' })
  await write(page, 'Still there?')
  await page.keyboard.press('Enter')
  const unconfirmed = 'Delivery is unconfirmed. Check the conversation before retrying.'
  await transcript.getByRole('alert').getByText(unconfirmed).waitFor()
  await write(page, 'Hello?')
  await page.keyboard.press('Enter')
  // A later message goes its way although the one before it is unconfirmed.
  await transcript.getByRole('article').filter({ hasText: 'Hello?' }).waitFor()
  // A late answer to another message may stand in between.
  expect(await transcript.innerText(), 'it stands below its message').toMatch(
    /there\?[^?]*unconfirmed.*Hello\?/s,
  )
  await transcript.getByRole('button', { name: 'Retry send' }).click()
  const tries = () => posts(service.requests(), 'Still there?').map(({ status }) => status)
  // The request that was cut has no status, and the retry has 200. Nothing was sent again before
  // the user pressed the button.
  await expect.poll(tries).toEqual([undefined, 200])
  await transcript.getByRole('alert').waitFor({ state: 'detached' })
  // The retry goes on with the same message instead of adding another one.
  expect(await transcript.getByRole('article').filter({ hasText: 'Still there?' }).count()).toBe(1)
})

test('a conversation can be written in while it is still being read', async () => {
  const { service, openPage } = await startWebApp()
  const page = await openPage()
  await signIn(page, service)
  const otto = service.world.accountOf('mira@example.com').bots.find(({ name }) => name === 'Otto')
  // Holds the reading of Otto's history until `release`, so that the message is surely written
  // before the history arrives.
  service.next(`GET /bots/${otto?.id}/messages`, { hold: true })
  await page.getByRole('button', { name: /^Otto/ }).click()
  // Typed without a click: opening the conversation must have put the focus into the message box
  // already.
  await page.keyboard.type('Good morning')
  await page.keyboard.press('Enter')
  await expect
    .poll(() => posts(service.requests(), 'Good morning').map(({ status }) => status))
    .toEqual([200])
  const transcript = transcriptOf(page)
  // The message has arrived while the history is still loading, so sending doesn't wait for
  // reading.
  await transcript.getByRole('status', { name: 'Loading…' }).waitFor()
  service.release()
  await transcript.getByText('Booked: 9:06').waitFor()
  await transcript.getByText('Good morning').waitFor()
})

test('a message with files to three bots reaches all three', async () => {
  const { service, openPage } = await startWebApp()
  const page = await openPage()
  await signIn(page, service)
  await page.getByRole('button', { name: /^Wren/ }).click()
  await transcriptOf(page).getByText('Cut by a third.').waitFor()

  await page.locator(choosers).setInputFiles([file('One.txt'), file('Two.txt')])
  // Typing `@` and a name and pressing Enter chooses the bot from the list. Wren gets the message
  // as well, being the one whose conversation is open.
  for (const name of ['Otto', 'Penny']) {
    await write(page, `@${name}`)
    await page.keyboard.press('Enter')
  }
  await page.keyboard.type('please read these')
  await page.keyboard.press('Enter')

  const { bots, messages } = service.world.accountOf('mira@example.com')
  // Reads what the service holds for each bot and gives rows such as `['Otto', 'One.txt',
  // 'Two.txt']`. They are sorted, because the order of the bots doesn't matter here, whereas the
  // order of the files does.
  const arrived = () =>
    bots
      .filter(({ id }) => messages.get(id)?.some(({ content }) => content.includes('please read these')))
      .map(({ id, name }) => {
        const message = messages.get(id)?.find(({ content }) => content.includes('please read these'))
        return [name, ...(message?.data.attachments ?? []).map((sent) => sent.name)]
      })
      .sort()
  await expect.poll(arrived).toEqual([
    ['Otto', 'One.txt', 'Two.txt'],
    ['Penny', 'One.txt', 'Two.txt'],
    ['Wren', 'One.txt', 'Two.txt'],
  ])
})

test('two tabs deliver a message once, and tell of the answer with one notice and one chime', async () => {
  const { service, openPage } = await startWebApp()
  const first = await openPage()
  await signIn(first, service)
  await turnOnSounds(first)
  const tabs = [first, await openPage(first)]
  for (const tab of tabs) {
    await tab.getByRole('textbox', { name: 'Message Tandelo' }).waitFor()
    // Counting begins in both tabs before the message is sent, so no notice can come too early to
    // be counted.
    await countNews(tab)
  }

  // Neither tab shows the conversation that this goes to.
  await write(first, 'Anything new?')
  await first.keyboard.press('Enter')
  const told = (what: 'notices' | 'chimes') =>
    sumOf(tabs, (tab) => tab.evaluate((what) => Number(document.body.dataset[what]), what))
  await expect.poll(() => told('notices')).toBe(1)
  // The other tab has heard of the answer, too, and would tell of it in this time.
  await first.waitForTimeout(1_000)
  expect([await told('notices'), await told('chimes')]).toEqual([1, 1])
  expect(posts(service.requests(), 'Anything new?')).toHaveLength(1)
})

async function sumOf(tabs: Page[], count: (tab: Page) => Promise<number>) {
  // Has no starting value, so `tabs` must not be empty.
  return (await Promise.all(tabs.map(count))).reduce((sum, one) => sum + one)
}

/** As the switch in the settings will. */
async function turnOnSounds(page: Page) {
  const change = () => {
    const key = Object.keys(localStorage).find((name) => name.includes('web-notifications'))
    // The entry may not be there yet. Returning false makes `waitForFunction` call this again
    // until the page has stored it.
    if (!key) return false
    const state = JSON.parse(localStorage.getItem(key) ?? '')
    localStorage.setItem(key, JSON.stringify({ ...state, enabled: true }))
    return true
  }
  await page.waitForFunction(change)
  // The change was made behind the page's back, so the page is loaded again to read it.
  await page.reload()
}

/** A notice goes by itself, perhaps before a busy computer has looked. */
function countNews(page: Page) {
  return page.evaluate(() => {
    // A set counts each element once, however many changes the observer sees, and keeps it after
    // it has left the page.
    const notices = new Set<Element>()
    document.body.dataset.notices = '0'
    new MutationObserver(() => {
      for (const notice of document.querySelectorAll('.bot-notification')) notices.add(notice)
      document.body.dataset.notices = `${notices.size}`
    }).observe(document.body, { subtree: true, childList: true })
    const { start } = OscillatorNode.prototype
    let chimes = 0
    document.body.dataset.chimes = '0'
    // Each start of an oscillator counts as one chime. The original is still called with the same
    // `this`, so the sound plays as usual.
    OscillatorNode.prototype.start = function (when) {
      chimes += 1
      document.body.dataset.chimes = `${chimes}`
      start.call(this, when)
    }
  })
}
