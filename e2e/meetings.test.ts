/*
 * Walks through a day with meetings, once with a mouse in the web and desktop apps and once by
 * touch on a phone. Each walk plays a recording from a passage, adds an action for a new person
 * and has the service refuse a deletion, after which the list must read as before. The steps share
 * one page and one service, so each begins on the screen where the last one ended. Helpers hold
 * what both walks need, or what would hide the thread of the story.
 */
import type { Locator, Page } from 'playwright-core'
import { expect, test } from 'vitest'
import type { LocalService } from '#local/service/service.ts'
import { phone, signIn, signInThroughBrowser, startDesktopApp, startWebApp } from './open-page.ts'

test.each(['web', 'desktop'])('a day with meetings in the %s app', async (where) => {
  // Both openers hand over a page that is signed in already and the service behind it, so nothing
  // below depends on which app it is.
  const { page, service } = await (where === 'web' ? openWebApp() : openDesktopApp())
  const button = (name: string | RegExp) => page.getByRole('button', { name })
  const toast = (text: string) => page.locator('[data-sonner-toast]', { hasText: text })

  await button(/^Search/).click()
  await page.getByRole('combobox', { name: 'Search everything' }).fill('till systems')
  await page.getByRole('option', { name: /Launch plan/ }).click()

  await renameAndTakeBack(page)
  await writeNotes(page, service)
  await playFromPassage(page)

  await page.getByRole('button', { name: 'Actions', exact: true }).click()
  await button('New action').click()
  await page.getByRole('textbox', { name: 'Action title', exact: true }).fill('Call the printer')
  await button('Assignee: Mira').first().click()
  await page.getByRole('searchbox', { name: 'Search assignees' }).fill('Ada Brandt')
  await button('New person').click()
  await page.keyboard.press('Enter')
  await button('Select Ada Brandt').click()
  // The field for a new action is named just "Action title", and the saved one "Action title: Call
  // the printer". Names match by substring unless `exact` is set, so without it this locator could
  // find both.
  await page.getByRole('textbox', { name: 'Action title', exact: true }).press('Enter')
  await page.getByRole('textbox', { name: 'Action title: Call the printer' }).waitFor()
  // Exactly one: the new person belongs to the new action, and no other action may have changed
  // hands.
  await expect.poll(() => button('Assignee: Ada Brandt').count()).toBe(1)

  await button('Meetings').first().click()
  const rows = page.locator('.open-meeting strong')
  await rows.first().waitFor()
  const before = await rows.allTextContents()
  // Set up before the click, so that the refusal is waiting when the request comes. The texts
  // taken above are compared in order: a row that returns in another place fails as well.
  service.next('DELETE /meetings/:meeting', { status: 503 })
  await page.locator('.meeting-row', { hasText: 'Marlowe Books' }).hover()
  await button('Manage Marlowe Books: five weeks in').click()
  await button('Remove').click()
  await page.locator('[data-sonner-toast][data-type=error]').waitFor()
  // Polled, as the error may show a moment before the row is back.
  await expect.poll(() => rows.allTextContents()).toEqual(before)

  // The first one is on view at every time of the day.
  const assistant = button('Invite Tandelo for Stand-up with the shop team')
  await assistant.click()
  // The invitation starts out pressed, and this click takes it back.
  await expect.poll(() => assistant.getAttribute('aria-pressed')).toBe('false')

  await button('New meeting options').click()
  await page.getByRole('menuitem', { name: 'Online (Tandelo joins)' }).click()
  await page.getByRole('dialog').getByRole('textbox').fill('https://meet.google.com/abc-defg-hij')
  await page.keyboard.press('Enter')
  await toast('Tandelo invited. It will request to join shortly.').waitFor()
})

test('a day with meetings on a phone', async () => {
  const { service, openPage } = await startWebApp()
  const page = await openPage(phone)
  await signIn(page, service)
  // With `exact`, "Select" doesn't also find a name such as "Select Ada Brandt". Patterns aren't
  // affected by it and bring their own anchors.
  const button = (name: string | RegExp) => page.getByRole('button', { name, exact: true })

  await button(/^Launch plan/).tap()
  await playFromPassage(page)
  await page.goBack()

  await button('Show composer').tap()
  // The keys go to the page and not to a field, so the text arrives only if opening the composer
  // has also moved the focus there.
  await page.keyboard.type('What is next?')
  await page.getByRole('textbox', { name: 'Message Tandelo' }).getByText('What is next?').waitFor()
  await page.goBack()

  await button('Actions').tap()
  await button('New action').tap()
  await page.getByRole('textbox', { name: 'Action title', exact: true }).fill('Call the printer')
  await page
    .getByRole('dialog')
    .getByRole('button', { name: /^Assignee/ })
    .tap()
  await button('New person').tap()
  await page.getByRole('textbox', { name: 'Name' }).fill('Ada Brandt')
  await button('Save').tap()
  await button('Select').tap()
  await button('Add action').tap()
  await button('Assignee: Ada Brandt').waitFor()

  // A sheet that is still closing would take this Back for itself.
  await expect.poll(() => page.evaluate(() => history.state.screens)).toBe(1)
  await page.goBack()
  const rows = page.locator('.open-meeting strong')
  await rows.first().waitFor()
  const before = await rows.allTextContents()
  service.next('DELETE /meetings/:meeting', { status: 503 })
  const deletion = page.locator('.swipe-delete-open').getByRole('button', { name: 'Delete meeting' })
  // A row that is still moving in with its screen can't be caught.
  await expect
    .poll(async () => {
      // Each round swipes again, so one that came too early does no harm. The round counts once
      // the delete button is in view.
      await swipe(page, button(/^Marlowe Books: five weeks in/), 'left')
      return deletion.isVisible()
    })
    .toBe(true)
  const failure = page.locator('[data-sonner-toast][data-type=error]')
  await expect
    .poll(async () => {
      // A tap on a list that still moves only stops it.
      await deletion.tap({ timeout: 5_000 }).catch(() => {})
      return failure.isVisible()
    })
    .toBe(true)
  await expect.poll(() => rows.allTextContents()).toEqual(before)

  const question = page.getByRole('textbox', { name: 'Message Tandelo' })
  await swipe(page, button(/^Launch plan/), 'right')
  await question.getByText('Launch plan').waitFor()
  // The swipe must leave the field ready for typing, not just filled: the field itself has to hold
  // the focus.
  expect(await question.evaluate((field) => field === document.activeElement)).toBe(true)
})

/**
 * Drags a finger across the middle of a row by sending raw touch events over Chromium's debugging
 * protocol, as a locator can tap but not drag. The row is scrolled into view first, because the
 * events take places in the viewport. The x values are fixed and fit the phone's 390 pixels: to
 * the left, the finger goes from 300 to 180 in steps of 30.
 */
async function swipe(page: Page, row: Locator, direction: 'left' | 'right') {
  await row.scrollIntoViewIfNeeded()
  const box = await row.boundingBox()
  if (!box) throw new Error('The row is not on screen.')
  const browser = await page.context().newCDPSession(page)
  // Without an x the list of touch points is empty, which is how the protocol wants a finger that
  // has been lifted.
  const finger = (type: 'touchStart' | 'touchMove' | 'touchEnd', x?: number) =>
    browser.send('Input.dispatchTouchEvent', {
      type,
      touchPoints: x === undefined ? [] : [{ x, y: box.y + box.height / 2 }],
    })
  const way = direction === 'left' ? [300, 270, 240, 210, 180] : [180, 210, 240, 270, 300]
  // Sent together: a finger that rests would be holding the row.
  await Promise.all([
    ...way.map((x, step) => finger(step ? 'touchMove' : 'touchStart', x)),
    finger('touchEnd'),
  ])
}

async function renameAndTakeBack(page: Page) {
  // A locator looks its element up anew at each use. The last wait therefore passes only when a
  // field with the old name is there again after the undo.
  const name = page.getByRole('combobox', { name: 'Attendee name: Tom Adeyemi' })
  await name.fill('Tomas Adeyemi')
  await name.press('Enter')
  await page.getByText('Attendee renamed to Tomas Adeyemi').waitFor()
  await page.getByRole('button', { name: 'Undo' }).click()
  await page.getByText('Speaker change undone').waitFor()
  await name.waitFor()
}

/** The first answer is lost on its way. */
async function writeNotes(page: Page, service: LocalService) {
  const notes = page.getByRole('textbox', { name: 'Meeting notes' })
  await notes.click()
  await page.keyboard.press('ControlOrMeta+End')
  await page.keyboard.press('Enter')
  // Set before the first key, because the notes may be saved while the typing still goes on.
  service.next('PATCH /meetings/:meeting', { drop: 'answer' })
  await page.keyboard.type('Tom starts on Monday.')
  await page.keyboard.press('ControlOrMeta+s')
  // An empty list means that no save state is on show any more. Reloading earlier could cut off
  // the attempt that makes up for the lost answer.
  await expect.poll(() => page.locator('.meeting-detail .save-state').allInnerTexts()).toEqual([])
  await page.reload()
  await page.getByRole('button', { name: 'Meetings' }).first().click()
  await page.getByRole('button', { name: /^Launch plan/ }).click()
  // The reload has dropped what the page held in memory, so the sentence must have been kept
  // elsewhere.
  await expect.poll(() => notes.innerText()).toContain('Tom starts on Monday.')
}

/**
 * Picks the first passage that starts between 0:10 and 0:19 and waits until the video stands past
 * ten seconds. Played from its beginning, the video would need that long to get there, so a quick
 * pass means that the jump worked.
 */
async function playFromPassage(page: Page) {
  await page.getByRole('tab', { name: 'Transcript' }).click()
  await page
    .getByRole('button', { name: /^Jump to 0:1\d$/ })
    .first()
    .click()
  const place = () => page.locator('video').evaluate((video: HTMLVideoElement) => video.currentTime)
  await expect.poll(place).toBeGreaterThan(10)
}

async function openWebApp() {
  const { service, openPage } = await startWebApp()
  const page = await openPage()
  await signIn(page, service)
  return { page, service }
}

async function openDesktopApp() {
  const { service, app, page } = await startDesktopApp()
  await signInThroughBrowser(page, service, app)
  return { page, service }
}
