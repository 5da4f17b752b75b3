import { fileURLToPath } from 'node:url'
import type { Page } from 'playwright-core'
import { expect, test } from 'vitest'
import type { LocalService } from '#local/service/service.ts'
import { phone, signIn, startWebApp } from './open-page.ts'

/** Moves the focus there as the keyboard does, and presses Enter. */
async function choose(page: Page, name: string | RegExp, role: 'button' | 'menuitem' = 'button') {
  const target = page.getByRole(role, { name, exact: true })
  await target.waitFor()
  const isFocused = () => target.evaluate((element) => element === document.activeElement)
  for (let steps = 0; !(await isFocused()); steps += 1) {
    if (steps === 60) throw new Error(`The keyboard doesn't reach ${target}.`)
    await page.keyboard.press(role === 'menuitem' ? 'ArrowDown' : 'Tab')
  }
  await page.keyboard.press('Enter')
}

test.each([
  { layout: 'a wide window', settings: {}, bots: [], leave: ['Account menu'] },
  { layout: 'a phone', settings: phone, bots: ['Bots'], leave: ['Settings'] },
])('the keyboard alone leads everywhere in $layout', async ({ settings, bots, leave }) => {
  const { service, openPage } = await startWebApp()
  const page = await openPage(settings)
  const isPhone = bots.length > 0
  await signIn(page, service)

  await choose(page, 'Actions')
  await page.getByRole('region', { name: 'Actions', exact: true }).waitFor()
  for (const place of bots) await choose(page, place)
  await choose(page, /^Wren/)
  const transcript = page.getByRole('region', { name: 'Conversation transcript' })
  await transcript.getByText('Cut by a third. The novel stays.').waitFor()

  await page.keyboard.press('Control+k')
  await page.locator(':focus[aria-label="Search everything"]').waitFor()
  await page.keyboard.type('coach 7')
  await page.getByRole('option', { name: /coach 7/ }).waitFor()
  await page.keyboard.press('Enter')
  await transcript.getByText('Booked: 9:06, coach 7').waitFor()

  await page.keyboard.press('Control+n')
  await page.locator(':focus[aria-label="Search or create Bots"]').waitFor()
  await page.keyboard.type('Luna')
  await page.keyboard.press('Enter')
  await page.locator(':focus[aria-label="Message Luna"]').waitFor()
  await page.keyboard.type('Hello Luna')
  await page.keyboard.press('Enter')
  await transcript.getByText('Happy to help with that.').waitFor()

  if (isPhone) await choose(page, 'Back')
  for (const step of leave) await choose(page, step)
  await choose(page, 'Sign out', isPhone ? 'button' : 'menuitem')
  if (isPhone) {
    await page.getByRole('alertdialog', { name: 'Sign out?' }).waitFor()
    await page.keyboard.press('Tab')
    await page.keyboard.press('Enter')
  }
  // A notice of the answer may still be fading out.
  await expect.poll(() => page.getByText('Luna').count()).toBe(0)
  await signIn(page, service, 'jonas@example.com')
  for (const place of bots) await choose(page, place)
  await page.getByRole('button', { name: /^Wren/ }).waitFor()
  expect(await page.getByText('Luna').count()).toBe(0)
})

test('after a reload, bots and a conversation show from the device before the service answers', async () => {
  const { service, openPage } = await startWebApp()
  const page = await openPage()
  await signIn(page, service)
  const { id, newest } = await rememberConversation(page, service)
  // The page that is left may still ask, too.
  service.next('GET /bots', { hold: true }, 5)
  service.next(`GET /bots/${id}/messages`, { hold: true }, 5)
  await page.reload()
  await newest.waitFor()
  for (const route of ['/bots', `/bots/${id}/messages`]) {
    const asked = () => service.requests().filter(({ path }) => path.split('?', 1)[0]?.endsWith(route))
    // The page may show what it knows before it has asked at all.
    await expect.poll(() => asked().at(-1)?.status).toBeUndefined()
  }
  service.release()
})

test('another try helps when an update has taken the page’s code away, or left what can’t be drawn', async () => {
  const { service, openPage } = await startWebApp()
  const page = await openPage()
  await signIn(page, service)
  const retry = page.getByRole('alert').getByRole('button', { name: 'Try again' })
  const actions = page.getByRole('button', { name: 'Actions', exact: true })

  await page.route('**/assets/actions-*', (route) => route.fulfill({ status: 404 }))
  await actions.click()
  await retry.waitFor()
  // The newer page has code of its own.
  const reloaded = page.waitForEvent('domcontentloaded').then(() => page.unroute('**/assets/actions-*'))
  await retry.click()
  await reloaded
  await actions.click()
  await page.getByRole('region', { name: 'Actions', exact: true }).waitFor()

  const { newest } = await rememberConversation(page, service)
  // The app's page may still be storing what it has read again.
  await page.goto(new URL('/favicon-unread.svg', page.url()).href)
  await page.evaluate(spoilStoredConversations)
  await page.goBack()
  await retry.click()
  await newest.waitFor()
})

test('a phone’s Back finds its way after a reload, too, without new entries of history', async () => {
  const { service, openPage } = await startWebApp()
  const page = await openPage(phone)
  await signIn(page, service)
  await page.getByRole('button', { name: 'Bots' }).tap()
  await page.getByRole('button', { name: /^Wren/ }).tap()
  const bot = page.getByRole('button', { name: 'Wren, View conversation details' })
  await bot.waitFor()
  // Safari's Back passes over entries that a page makes without a press, and would leave the app.
  await page.addInitScript(() => {
    history.pushState = () => reportError(new Error('There is a new entry.'))
  })
  await page.reload()
  await bot.waitFor()
  await page.goBack()
  await page.getByRole('heading', { name: 'Bots' }).waitFor()
  await page.goBack()
  await page.getByRole('heading', { name: 'Meetings' }).waitFor()
})

test('no button lies below the notch of a phone that is turned sideways', async () => {
  const { service, openPage } = await startWebApp()
  const page = await openPage(phone)
  await signIn(page, service)
  await page.getByRole('button', { name: 'Bots' }).tap()
  await page.getByRole('button', { name: /^Wren/ }).tap()
  await page.getByRole('button', { name: 'Open browser' }).tap()
  const control = page.getByRole('button', { name: 'Take Control' })
  await control.waitFor()

  const device = await page.context().newCDPSession(page)
  const insets = { left: 59, leftMax: 59, right: 59, rightMax: 59 }
  await device.send('Emulation.setSafeAreaInsetsOverride', { insets })
  await page.setViewportSize({ width: 844, height: 390 })
  const covered = () =>
    page.getByRole('button').evaluateAll((buttons) =>
      buttons
        .filter((button) => button.checkVisibility() && !button.closest('[inert]'))
        .filter((button) => {
          const { left, right } = button.getBoundingClientRect()
          return left < 59 || right > innerWidth - 59
        })
        .map(({ ariaLabel, textContent }) => ariaLabel ?? textContent),
    )
  await expect.poll(covered).toEqual([])
  await page.getByRole('button', { name: 'Back to chat' }).tap()
  await control.waitFor({ state: 'detached' })
  await page.getByRole('button', { name: 'New meeting', exact: true }).waitFor()
  expect(await covered()).toEqual([])
})

test('a page from before an update still sends a phone’s photo, and lets its user sign in again', async () => {
  const { service, openPage } = await startWebApp()
  const page = await openPage()
  await signIn(page, service)
  await page.getByRole('button', { name: /^Wren/ }).click()
  await page.reload()
  const message = page.getByLabel('Message Wren')
  await message.waitFor()

  const gone = /assets\/(heic-to|code-input)-/
  await page.route(gone, (route) => route.fulfill({ status: 404 }))
  const photo = fileURLToPath(new URL('../renderer/data/photo-preparation.heic', import.meta.url))
  await page.locator('input[type=file]').first().setInputFiles(photo)
  await message.press('Enter')
  const transcript = page.getByRole('region', { name: 'Conversation transcript' })
  await transcript.getByText('I’ve read photo-preparation.heic.').waitFor()

  await page.getByRole('button', { name: 'Account menu' }).click()
  await page.getByRole('menuitem', { name: 'Sign out' }).click()
  await page.getByLabel('Email address').fill('mira@example.com')
  await page.keyboard.press('Enter')
  const retry = page.getByRole('button', { name: 'Try again' })
  await retry.waitFor()
  page.once('domcontentloaded', () => page.unroute(gone))
  await retry.click()
  await page.getByLabel('Code').fill(service.codeFor('mira@example.com') ?? '')
  await page.getByRole('button', { name: /^Search/ }).waitFor()
})

/** Opens a conversation and waits until the device has it, which is after it is shown. */
async function rememberConversation(page: Page, service: LocalService) {
  const newest = page.getByRole('region').getByText('Cut by a third. The novel stays.')
  await page.getByRole('button', { name: /^Wren/ }).click()
  await newest.waitFor()
  const { id = '' } =
    service.world.accountOf('mira@example.com').bots.find(({ name }) => name === 'Wren') ?? {}
  await expect.poll(() => page.evaluate(listStoredConversations)).toContainEqual(expect.stringContaining(id))
  return { id, newest }
}

async function listStoredConversations() {
  const opening = indexedDB.open('bots-chat-cache')
  await new Promise((resolve) => opening.addEventListener('success', resolve))
  const keys = opening.result.transaction('chats').objectStore('chats').getAllKeys()
  await new Promise((resolve) => keys.addEventListener('success', resolve))
  opening.result.close()
  return keys.result.map(String)
}

async function spoilStoredConversations() {
  const opening = indexedDB.open('bots-chat-cache')
  await new Promise((resolve) => opening.addEventListener('success', resolve))
  const transaction = opening.result.transaction('chats', 'readwrite')
  const chats = transaction.objectStore('chats')
  const keys = chats.getAllKeys()
  keys.addEventListener('success', () => {
    for (const key of keys.result) chats.put({ page: { messages: [null] }, saved: 1 }, key)
  })
  await new Promise((resolve) => transaction.addEventListener('complete', resolve))
  opening.result.close()
}
