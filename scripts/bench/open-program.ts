import { createServer } from 'node:http'
import { fileURLToPath } from 'node:url'
import { chromium, type Page } from 'playwright-core'
import { makeBot } from '#local/service/application-api/bots.ts'
import { startLocalService } from '#local/service/service.ts'
import { buildApp } from '../build.ts'
import { findProgram } from '../find-program.ts'
import { listen } from '../listen.ts'
import { openSite } from '../open-site.ts'
import { servePage } from '../serve-page.ts'
import { sampleMeetings, samplePeople, sampleUtterances } from './sample-meetings.ts'
import { sampleMessages } from './sample-messages.ts'

const email = 'ada@example.com'
/** She has held 2,000 meetings, and talked for three hours in the last one. */
export const busyEmail = 'grace@example.com'
/** How many messages there are with each bot, which is named after them. The first is selected at the start. */
const conversations = [50, 60, 2_000, 500, 5]
const appCount = 800

/** The web app with long conversations, and beside it the pages that it is measured by. */
export async function openProgram() {
  await buildApp()
  const service = await startLocalService({ port: 0, botPace: 0, appCount, print() {} })
  const account = service.world.accountOf(email)
  account.documents.set('/meeting-onboarding', { completed: true })
  account.bots = conversations.map((count) => makeBot({ id: crypto.randomUUID(), name: `${count} messages` }))
  const now = Date.now()
  for (const [index, { id }] of account.bots.entries()) {
    // The bot list begins with whoever wrote last.
    account.messages.set(id, sampleMessages(conversations[index] ?? 0, now - index * 1000))
  }
  const busy = service.world.accountOf(busyEmail)
  const meetings = sampleMeetings(2_000)
  if (meetings[0]) meetings[0].utterances = sampleUtterances(3_000)
  busy.documents.set('/meeting-onboarding', { completed: true })
  busy.documents.set('/meetings', meetings)
  busy.documents.set('/people', samplePeople())
  busy.bots = [makeBot({ id: crypto.randomUUID(), name: 'Assistant' })]

  const builtPage = fileURLToPath(new URL('../../out/renderer', import.meta.url))
  const server = createServer(servePage(builtPage, service.apiUrl))
  const address = await listen(server, { first: 0 })
  const sites = await Promise.all(
    ['bare', 'sign-in-libraries', 'chat-libraries'].map((name) => openSite(`bench/${name}`)),
  )
  const [bare = '', signInLibraries = '', chatLibraries = ''] = sites.map(({ url }) => url)
  const browser = await chromium.launch({ executablePath: findProgram('chromium') })

  async function signIn(page: Page, as = email) {
    await page.goto(address)
    await page.getByLabel('Email address').fill(as)
    await page.keyboard.press('Enter')
    // The service has a code once the page asks for it.
    const code = page.getByLabel('Code')
    await code.waitFor()
    await code.fill(service.codeFor(as) ?? '')
    await page.getByRole('region', { name: 'Conversation transcript' }).waitFor()
  }

  return {
    browser,
    address,
    pages: { bare, signInLibraries, chatLibraries },
    signIn,
    meetings,
    appCount,
    async close() {
      await browser.close()
      for (const site of [server, ...sites]) site.close()
      await service.close()
    },
  }
}

export type Program = Awaited<ReturnType<typeof openProgram>>
export type { Page }
