import { setTimeout as wait } from 'node:timers/promises'
import { isDeepStrictEqual } from 'node:util'
import { type Browser, chromium } from 'playwright-core'
import { meetingsOf } from '#local/service/application-api/meeting-records.ts'
import { type LocalService, startLocalService } from '#local/service/service.ts'
import { findProgram } from '../find-program.ts'
import { openSite } from '../open-site.ts'
import { accessTokenSeconds, createFaults } from './faults.ts'
import { judgeNotes, linesOf, type WrittenWord } from './judge-notes.ts'
import { createRandom, type Random } from './random.ts'
import { call, insist } from './use-page.ts'

const people = ['ada', 'bob']
/** In milliseconds. */
const longestRun = 160_000
/** A busy computer comes to fewer words. */
const longestWriting = 60_000
/** What hasn't arrived by then, after the storm, counts as lost. */
const longestCalm = 60_000

const firstNotes = `## old001

old002 old003

- old004
- old005

1. old006
2. old007

- [ ] old008`

type Surroundings = { browser: Browser; service: LocalService; url: string; meeting: string }

/** Somebody with a browser of their own. Meetings can't be shared, so all of them have the same account. */
async function openNotes(random: Random, name: string, { browser, service, url, meeting }: Surroundings) {
  const context = await browser.newContext()
  const tab = await context.newPage()
  tab.setDefaultTimeout(0)
  const notes = tab.getByRole('textbox', { name: 'Meeting notes' })
  const lines = notes.locator('p, h2')
  const written: WrittenWord[] = []
  let reloads = 0

  async function open() {
    await insist(tab, () => call(tab, 'openMeeting', meeting))
    const again = tab.getByRole('button', { name: 'Try again' })
    for (;;) {
      await notes.or(again).first().waitFor()
      if (await notes.isVisible()) return
      await again.click({ timeout: 1_000 }).catch(() => {})
    }
  }

  async function writeWord(word: string) {
    const line = lines.nth(random.between(0, (await lines.count()) - 1))
    const text = await line.evaluate((line) => {
      getSelection()?.selectAllChildren(line)
      getSelection()?.collapseToEnd()
      return line.textContent
    })
    const after = random.next() < 0.75 ? linesOf([text]).flat().at(-1) : undefined
    if (text && !after) await tab.keyboard.press('Enter')
    await tab.keyboard.type(after ? ` ${word}` : word)
    written.push({ word, after })
  }

  await tab.goto(url)
  await insist(tab, () => call(tab, 'signIn', service.signIn('ada@example.com')))
  await open()
  return {
    name,
    written,
    reloads: () => reloads,
    /** Again and again they write a few words, and leave the notes for a moment or the whole page. */
    async write(count: number) {
      const words = Array.from({ length: count }, (_, number) => `${name}${number + 101}`)
      const end = Date.now() + longestWriting
      while (words.length > 0 && Date.now() < end) {
        const isOffline = random.next() < 0.15
        await context.setOffline(isOffline)
        await notes.focus()
        for (const word of words.splice(0, random.between(1, 10))) {
          await writeWord(word)
          // Whoever pauses for long has their text saved.
          if (random.next() < 0.07) await wait(random.between(800, 1_000))
        }
        await context.setOffline(false)
        if (random.next() < 0.3) {
          reloads += 1
          await tab.reload({ waitUntil: 'commit' })
          await open()
        } else {
          await notes.blur()
          await wait(random.between(0, 500))
        }
      }
    },
    /** Whether all is saved, and their page shows these notes. */
    async sees(notes: string) {
      const isUnsaved = await tab.locator('.save-state').isVisible()
      const shown = linesOf(await lines.allTextContents())
      return !isUnsaved && isDeepStrictEqual(shown, linesOf(notes.split('\n')))
    },
  }
}

/**
 * Lets two people write in the notes of one meeting while the service fails, and neither corrects the other. Afterwards
 * each word must stand there once, in its line, and both must see the same.
 */
export async function runNotesStorm(seed: number, { words = 200 } = {}) {
  const started = Date.now()
  const service = await startLocalService({ port: 0, botPace: 0, accessTokenSeconds, print: () => {} })
  const site = await openSite('storm', service.apiUrl)
  const browser = await chromium.launch({ executablePath: findProgram('chromium') })
  // Whatever still waits for a page then fails.
  const limit = setTimeout(() => void browser.close(), longestRun)
  try {
    const random = createRandom(seed)
    const meeting = { id: random.uuid(), title: 'Storm', status: 'ready', notes: firstNotes }
    meetingsOf(service.world.accountOf('ada@example.com')).push(meeting)
    const surroundings = { browser, service, url: site.url, meeting: meeting.id }
    const writers = await Promise.all(
      people.map((name, number) => openNotes(createRandom(seed + number + 1), name, surroundings)),
    )

    const faults = createFaults(random)
    const calm = service.faults(faults.rule)
    await Promise.all([faults.interrupt(), ...writers.map(({ write }) => write(words / people.length))])
    calm()

    const outdated = new Set(writers)
    for (const end = Date.now() + longestCalm; outdated.size > 0 && Date.now() < end; await wait(100)) {
      outdated.clear()
      for (const writer of writers) if (!(await writer.sees(meeting.notes))) outdated.add(writer)
    }
    const written = writers.flatMap(({ written }) => written)
    const old = linesOf(firstNotes.split('\n')).flatMap((words) =>
      words.map((word, place) => ({ word, after: words[place - 1] })),
    )
    return {
      words: written.length,
      reloads: writers.reduce((sum, { reloads }) => sum + reloads(), 0),
      faults: faults.counts,
      seconds: (Date.now() - started) / 1000,
      ...judgeNotes(meeting.notes, [...old, ...written]),
      /** Who doesn't see what the service has. */
      outdated: [...outdated].map(({ name }) => name),
    }
  } finally {
    clearTimeout(limit)
    await browser.close()
    site.close()
    await service.close()
  }
}
