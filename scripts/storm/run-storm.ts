import { setTimeout as wait } from 'node:timers/promises'
import { chromium } from 'playwright-core'
import { makeBot } from '#local/service/application-api/bots.ts'
import { startLocalService } from '#local/service/service.ts'
import { findProgram } from '../find-program.ts'
import { openSite } from '../open-site.ts'
import { accessTokenSeconds, createFaults } from './faults.ts'
import { judge } from './judge.ts'
import type { StormMessage } from './page.ts'
import { createRandom, type Random } from './random.ts'
import { call, insist } from './use-page.ts'

const messageCount = 200
const writtenOffline = 20
const botCount = 5
/** In milliseconds. What hasn't arrived by then counts as lost. */
const longestRun = 160_000

/**
 * Writes messages in a real browser while the service fails, the tabs reload and the account changes. Then the
 * service recovers, the user comes back, and everything must have arrived: once, whole and in order.
 */
export async function runStorm(seed: number) {
  const started = Date.now()
  const random = createRandom(seed)
  const service = await startLocalService({
    port: 0,
    botPace: 0,
    accessTokenSeconds,
    print: () => {},
  })
  const site = await openSite('storm', service.apiUrl)
  const browser = await chromium.launch({ executablePath: findProgram('chromium') })
  // Whatever still waits for the page then fails.
  const limit = setTimeout(() => void browser.close(), longestRun + 3_000)
  try {
    const account = service.world.accountOf('ada@example.com')
    for (let number = 1; number <= botCount; number += 1) {
      account.bots.push(makeBot({ id: random.uuid(), name: `Bot ${number}` }))
    }
    const messages = inventMessages(random, account.bots)

    const context = await browser.newContext()
    const tabs = [await context.newPage(), await context.newPage()] as const
    for (const tab of tabs) await tab.goto(site.url)
    const [tab] = tabs
    await call(tab, 'signIn', service.signIn('ada@example.com'))
    const files = messages.flatMap(({ file }) => file ?? [])
    const digests = new Map(await call(tab, 'digests', files))

    const faults = createFaults(random)
    const calm = service.faults(faults.rule)
    let isWriting = true
    async function write(some: readonly StormMessage[]) {
      for (const message of some) {
        const isKnown = async () =>
          (await call(tab, 'list')).some(({ id }) => id === message.id) ||
          [...account.messages.values()].flat().some(({ request_id }) => request_id === message.id)
        await wait(random.between(0, 80))
        await insist(tab, () => call(tab, 'write', message), isKnown)
      }
    }
    async function reload() {
      let reloads = 0
      for (; isWriting; reloads += 1) {
        await wait(random.between(500, 2_500))
        await random.pick(tabs).reload({ waitUntil: 'commit' })
      }
      return reloads
    }
    const writing = Promise.all([write(messages.slice(0, -writtenOffline)), faults.interrupt()])
    const [reloads] = await Promise.all([reload(), writing.finally(() => (isWriting = false))])
    await insist(tab, () => call(tab, 'start'))
    await context.setOffline(true)
    await write(messages.slice(-writtenOffline))
    await wait(random.between(1_000, 2_000))
    await context.setOffline(false)
    await wait(random.between(3_000, 4_000))

    await insist(tab, () => call(tab, 'signIn', service.signIn('bob@example.com')))
    await wait(random.between(500, 1500))
    if ((await call(tab, 'list')).length > 0)
      throw new Error('Another account sees the first one’s messages.')

    const retries = new Map<string, number>()
    const verdict = () =>
      judge({
        messages,
        digests,
        account,
        requests: service.requests(),
        wasServed: faults.wasServed,
        retries,
      })
    const arrivedInStorm = messages.length - verdict().lost.length
    calm()
    await call(tab, 'signIn', service.signIn('ada@example.com'))
    while (Date.now() - started < longestRun) {
      const waiting = (await call(tab, 'list')).filter(({ state }) => state !== 'accepted')
      if (waiting.length === 0 && verdict().lost.length === 0) break
      for (const { id } of waiting.filter(({ state }) => state === 'failed')) {
        retries.set(id, retries.get(id) ?? Date.now())
        await call(tab, 'retry', id)
      }
      await wait(100)
    }
    return {
      messages: messages.length,
      files: files.length,
      arrivedInStorm,
      retried: retries.size,
      reloads,
      faults: faults.counts,
      seconds: (Date.now() - started) / 1000,
      ...verdict(),
    }
  } finally {
    clearTimeout(limit)
    await browser.close()
    site.close()
    await service.close()
  }
}

function inventMessages(random: Random, bots: { id: string }[]): StormMessage[] {
  return Array.from({ length: messageCount }, (_, number) => ({
    id: random.uuid(),
    bot: bots[random.between(0, bots.length - 1)]?.id ?? '',
    content: `Message ${number}`,
    file:
      random.next() < 0.1
        ? {
            id: random.uuid(),
            kind: random.pick(['photo', 'document'] as const),
            size: random.between(1_000, 300_000),
          }
        : undefined,
  }))
}
