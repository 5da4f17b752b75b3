/*
 * Follows new messages from two bots to the place where their user should notice them. Each
 * message is put into the service's world and then announced, and the test looks for it in the
 * open conversation, in a notice on the page or among the system's notifications. Which one is
 * right depends on what the user can see: the window is first open, then closed, then covered by a
 * bot's browser.
 */
import { randomUUID } from 'node:crypto'
import { expect, test } from 'vitest'
import { signInThroughBrowser, startDesktopApp } from './open-page.ts'

test('a new message shows in the window, or by one notice that opens it, but not in its own conversation', async () => {
  const { service, app, page } = await startDesktopApp()
  await signInThroughBrowser(page, service, app)
  const { user, bots, messages } = service.world.accountOf('mira@example.com')
  const [viewed, other] = bots.filter(({ hidden }) => !hidden)
  if (!viewed || !other) throw new Error('Mira has too few bots.')
  function say(bot: string, content: string) {
    const message = { id: randomUUID(), role: 'assistant' as const, kind: 'text' as const, content, data: {} }
    // The message has to be stored before it is announced: the announcement carries only ids, so
    // the text must be there for whoever comes to fetch it.
    messages.get(bot)?.push({ ...message, created_at: new Date().toISOString() })
    service.world.announce(user.id, { type: 'messages', entity: message.id, bot })
  }

  await page.getByRole('button', { name: viewed.name }).first().click()
  say(viewed.id, 'You can read this already.')
  await page.getByText('You can read this already.').first().waitFor()
  say(other.id, 'The train leaves at nine.')
  const notice = page.locator('.bot-notification')
  await notice.getByText('The train leaves at nine.').waitFor()
  expect(await notice.count()).toBe(1)
  // While the window is open, the page's own notice is enough, and the system gets none.
  expect(await app.notifications()).toEqual([])

  const [shown] = await app.windows()
  await app.closeWindow(shown?.id ?? 0)
  say(other.id, 'It leaves from platform 4.')
  await expect
    .poll(() => app.notifications())
    .toEqual([{ title: other.name, body: 'It leaves from platform 4.' }])
  await app.clickNotification(other.name)
  await expect.poll(() => app.windows()).toMatchObject([{ isVisible: true, isFocused: true }])
  // The same page object still answers, so closing the window hid the page and didn't end it.
  await page.getByRole('main').getByText('It leaves from platform 4.').waitFor()

  // Nobody sees the page while a bot's browser lies over it.
  await page.getByRole('button', { name: `${other.name}, View conversation details` }).click()
  await page.getByRole('button', { name: `Open ${other.name}'s browser` }).click()
  await page.getByRole('button', { name: 'Exit fullscreen' }).waitFor()
  say(other.id, 'I’ve found a seat.')
  // The list holds this message alone: the notification clicked before is gone from it.
  await expect.poll(() => app.notifications()).toEqual([{ title: other.name, body: 'I’ve found a seat.' }])
  await app.clickNotification(other.name)
  // The click must also put the bot's browser away, or the conversation would stay covered.
  await expect.poll(() => app.views()).toMatchObject([{ isVisible: false }])
  await page.getByRole('main').getByText('I’ve found a seat.').waitFor()
})
