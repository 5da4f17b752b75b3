/*
 * Walks through the web app in a real browser, once to scan each screen with axe and once to
 * follow the keyboard focus. In both tests a step starts from where the step before left the page,
 * so the order of the lists matters. Both run for a wide window and for a phone, whose ways
 * through the app differ; the scan also runs in light and dark colours.
 */
import axe from 'axe-core'
import type { Page } from 'playwright-core'
import { expect, test } from 'vitest'
import { phone, signIn, startWebApp } from './open-page.ts'

/** What keeps somebody from using the screen as it stands. */
async function findFaults(page: Page) {
  // The library's source is run as a script in the page, which puts `axe` on its window for the
  // next evaluation.
  await page.evaluate(axe.source)
  return page.evaluate(async () => {
    // What is still fading in would count as too faint.
    const passing = document.getAnimations().filter(({ effect }) => effect?.getTiming().iterations === 1)
    // An animation that repeats forever never settles `finished`, so only those that run once are
    // awaited. A cancelled one rejects, which is no reason to fail the scan.
    await Promise.all(passing.map(({ finished }) => finished.catch(() => {})))
    const { violations } = await (window as unknown as { axe: typeof axe }).axe.run()
    return violations
      .filter(({ impact }) => impact === 'serious' || impact === 'critical')
      .flatMap(({ help, nodes }) => nodes.map(({ html }) => `${help}: ${html}`))
  })
}

/** How to open a screen from the one before, and what stands on it. */
type Step = {
  /**
   * A string or pattern is the name of a button to click; `key` is a shortcut to press.
   */
  open: string | RegExp | { key: string }
  shows: [role: 'list' | 'region' | 'complementary' | 'menu' | 'dialog' | 'combobox', name: string]
}

/**
 * A pattern matches a button whose name goes on after "Otto"; the plain strings have to match the
 * whole name.
 */
const chat: Step = { open: /^Otto/, shows: ['region', 'Conversation transcript'] }
const places: Step[] = [
  { open: 'Meetings', shows: ['region', 'Meetings'] },
  { open: 'Actions', shows: ['region', 'Actions'] },
]
/**
 * No step closes a dialog, so each shortcut has to work from the screen that the previous one
 * opened.
 */
const dialogs: Step[] = [
  { open: { key: 'Control+k' }, shows: ['dialog', 'Search'] },
  { open: { key: 'Control+,' }, shows: ['dialog', 'Settings'] },
  { open: { key: 'Control+n' }, shows: ['combobox', 'Search or create Bots'] },
]
const wide: Step[] = [
  ...places,
  chat,
  { open: { key: 'Control+Shift+I' }, shows: ['complementary', 'Conversation details'] },
  { open: 'Account menu', shows: ['menu', 'Account menu'] },
  { open: 'Connect apps', shows: ['dialog', 'Apps'] },
  ...dialogs,
]
/**
 * Here the list of bots is opened before the chat, and the details by a button instead of a
 * shortcut.
 */
const small: Step[] = [
  ...places,
  { open: 'Bots', shows: ['list', 'Bots'] },
  chat,
  { open: /View conversation details/, shows: ['complementary', 'Conversation details'] },
  ...dialogs,
]

test.each([
  { layout: 'a wide window', colorScheme: 'light', settings: {}, steps: wide },
  { layout: 'a wide window', colorScheme: 'dark', settings: {}, steps: wide },
  { layout: 'a phone', colorScheme: 'light', settings: phone, steps: small },
  { layout: 'a phone', colorScheme: 'dark', settings: phone, steps: small },
] as const)('everyone can use every screen of $layout in $colorScheme', async (given) => {
  const { service, openPage } = await startWebApp()
  const page = await openPage({ ...given.settings, colorScheme: given.colorScheme })
  // Faults are gathered by screen and compared at the end, so one run reports all the screens that
  // have some instead of stopping at the first.
  const faults: Record<string, string[]> = {}
  await page.getByLabel('Email address').waitFor()
  faults['the sign-in'] = await findFaults(page)
  await signIn(page, service)
  for (const { open, shows } of given.steps) {
    // A RegExp is an object too, so only the presence of `key` tells a shortcut from a name
    // pattern.
    if (typeof open === 'object' && 'key' in open) await page.keyboard.press(open.key)
    else await page.getByRole('button', { name: open, exact: true }).first().click()
    const [role, name] = shows
    // Scanning before the screen is there would examine the one before it.
    await page.getByRole(role, { name, exact: true }).waitFor()
    faults[name] = await findFaults(page)
  }
  expect(Object.entries(faults).filter(([, found]) => found.length > 0)).toEqual([])
})

/** Presses a control as a screen reader does: it has the focus then. */
async function press(page: Page, name: string | RegExp) {
  await page.getByRole('button', { name }).first().focus()
  await page.keyboard.press('Enter')
}

/** What a screen reader goes on from; without the focus it would begin anew at the top, and say nothing. */
const focused = (page: Page) =>
  page.evaluate(() => {
    // The label is preferred to the text, as it is for a screen reader. With nothing focused, the
    // active element is the body, and the text is the whole page's.
    const { activeElement: at } = document
    return at?.ariaLabel ?? at?.textContent
  })

// Each pair is the control to press and what should have the focus afterwards. Opening "Launch
// plan" leads to its title; going back leads to the list's entry again, which the longer pattern
// with "Mira" tells from the title.
test.each([
  {
    layout: 'a wide window',
    settings: {},
    ways: [
      [/^Launch plan/, 'Launch plan'],
      ['Back to meetings', /^Launch plan.*Mira/],
      [/^Visit to/, 'Visit to The Reading Room'],
      ['Back to meetings', /^Visit to/],
      [/^Otto/, 'Message Otto'],
      [/View conversation details/, 'Otto, View conversation details'],
      ['Close details', 'Otto, View conversation details'],
    ],
  },
  {
    layout: 'a phone',
    settings: phone,
    ways: [
      [/^Launch plan/, 'Launch plan'],
      ['Back to meetings', /^Launch plan.*Mira/],
      [/^Bots$/, 'Bots'],
      [/^Otto/, 'Otto, View conversation details'],
      [/^Back$/, 'Otto'],
    ],
  },
] as const)('the focus goes along wherever one goes in $layout', async ({ settings, ways }) => {
  const { service, openPage } = await startWebApp()
  const page = await openPage(settings)
  await signIn(page, service)
  for (const [control, next] of ways) {
    await press(page, control)
    // The focus may move only after the new screen is drawn, so it is polled. The message names
    // the control whose step failed.
    await expect.poll(() => focused(page), { message: String(control) }).toMatch(next)
  }
})
