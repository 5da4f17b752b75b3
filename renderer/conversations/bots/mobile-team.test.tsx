/*
 * Runs the phone's bot list in a real browser against a service whose next answer can be held,
 * refused or dropped. Bots are stored in the service and given to a stateful parent alike, so
 * accepted changes come back to the screen as new props. The tests read the visible order to see
 * what happens before, during and after a request.
 */
import { beforeEach, expect, onTestFinished, test, vi } from 'vitest'
import { page, userEvent } from 'vitest/browser'
import type { Bot } from '#common/records/bot.ts'
import { returnFocusAfterWork } from '#renderer/kit/return-focus-after-work.ts'
import { mount } from '#renderer/mount.test-support.ts'
import { showPhone, touch } from '#renderer/phone.test-support.ts'
import { signInPage } from '#renderer/signed-in-page.test-support.ts'
import '#renderer/styles/layers.css'
import { idOf, makeBot, Shell, storeBots } from './bots.test-support.tsx'

/**
 * Signing in comes first. The modules below are imported dynamically because static imports would
 * be evaluated before this line.
 */
const { service } = await signInPage()
const { account } = await import('#renderer/data/account.ts')
const { api } = account()
const { MobileTeam } = await import('./mobile-team.tsx')

const onError = vi.fn()
/**
 * Names in screen order. Rows marked inert are left out.
 */
const names = () =>
  [...document.querySelectorAll('.mobile-team li:not([inert]) .team-entry > button')].map(
    ({ textContent }) => textContent,
  )

// The mock is shared by all tests, so its calls must not carry over.
beforeEach(async () => {
  onError.mockReset()
  await showPhone()
})

/**
 * Stores the bots before mounting, so that the ids on screen exist when a change is sent.
 */
async function showTeam(start: Bot[]) {
  await storeBots(api, start)
  mount(
    <Shell start={start}>
      {(list) => <MobileTeam {...list} drafts={{}} onSelect={() => {}} onError={onError} />}
    </Shell>,
  )
}

/**
 * A right click opens the row's menu. The name must match exactly because other buttons, such as
 * "Pin Bea", contain it too.
 */
async function choose(bot: string, item: string) {
  await userEvent.click(page.getByRole('button', { name: bot, exact: true }), { button: 'right' })
  await userEvent.click(page.getByRole('menuitem', { name: item }))
}

test('a pin shows at once and goes back when the service refuses', async () => {
  await showTeam([makeBot('Ann', { updated_at: '2026-01-03T08:00:00Z' }), makeBot('Bea')])
  // Held back, so the list can be examined while the request has no answer.
  await service.next('PATCH /bots/:bot', { hold: true, status: 403, body: { detail: 'Not yours' } })
  await choose('Bea', 'Pin')
  await expect.poll(names).toEqual(['Bea', 'Ann'])
  // The lock covers the bot's other action too, not just the pin.
  const markAgain = page.getByRole('button', { name: 'Mark as Unread Bea' })
  expect(markAgain.element()).toHaveProperty('disabled', true)

  // The row moves without waiting for the service, so make sure the request has arrived before
  // letting its answer go.
  await expect.poll(async () => (await service.requests()).at(-1)?.method).toBe('PATCH')
  await service.release()
  await expect.element(page.getByRole('alert')).toHaveTextContent('Not yours')
  // Read without polling: the old order must be back by the time the message shows.
  expect(names()).toEqual(['Ann', 'Bea'])
  expect(onError).toHaveBeenCalledOnce()
  await userEvent.click(page.getByRole('button', { name: 'Dismiss error' }))
  expect(document.querySelector('[role="alert"]')).toBeNull()

  // No answer is prepared this time, so the service handles the pin itself and the new order lasts
  // after the lock is lifted.
  await choose('Bea', 'Pin')
  await expect.element(page.getByLabelText('Pinned')).toBeVisible()
  await expect.poll(() => markAgain.element()).toHaveProperty('disabled', false)
  expect(names()).toEqual(['Bea', 'Ann'])
})

test('a bot that is pinned by a finger closes behind it', async () => {
  // The call returns its own undoing, which runs when the test is over.
  onTestFinished(returnFocusAfterWork())
  await showTeam([makeBot('Ann', { updated_at: '2026-01-03T08:00:00Z' }), makeBot('Bea')])
  const row = page.getByRole('button', { name: 'Bea', exact: true }).element()
  const { top } = row.getBoundingClientRect()
  // Starts just inside the row and moves 150 pixels to the left, which uncovers the pin button.
  await touch.drag([300, top + 10], [150, top + 10])
  await touch.lift()
  const pin = page.getByRole('button', { name: 'Pin Bea' })
  // The tab index tells whether the row is open: 0 while the button is uncovered, -1 once it is
  // closed.
  await expect.element(pin).toHaveProperty('tabIndex', 0)
  await userEvent.click(pin)
  await expect.poll(names).toEqual(['Bea', 'Ann'])
  await expect.element(page.getByRole('button', { name: 'Unpin Bea' })).toHaveProperty('disabled', false)
  await expect.element(page.getByRole('button', { name: 'Unpin Bea' })).toHaveProperty('tabIndex', -1)
})

test('a bot leaves the list once its deletion is confirmed, also when the answer is lost', async () => {
  await showTeam([makeBot('Ann')])
  const confirm = async () => {
    await choose('Ann', 'Delete')
    await userEvent.click(page.getByRole('alertdialog').getByText('Delete', { exact: true }))
  }
  // A plain refusal: the bot exists still and must stay listed.
  await service.next('DELETE /bots/:bot', { status: 403, body: { detail: 'Not yours' } })
  await confirm()
  await expect.element(page.getByRole('alert')).toHaveTextContent('Not yours')
  expect(names()).toEqual(['Ann'])

  // The deletion is carried out but its answer never arrives. The screen must treat the bot as
  // gone, as the service's empty list confirms.
  await service.next('DELETE /bots/:bot', { drop: 'answer' })
  await confirm()
  await expect.element(page.getByText('Create a bot to start a conversation.')).toBeVisible()
  await expect.poll(() => api('/bots')).toEqual([])
  // The one call comes from the refusal; the lost answer is not reported.
  expect(onError).toHaveBeenCalledOnce()
})

test('a long press shows what was said last, as text that does nothing', async () => {
  await showTeam([makeBot('Ann')])
  // The id doubles as the time, so "1" is the oldest.
  const say = (id: string, content: string, more = {}) => ({
    id,
    role: 'assistant',
    kind: 'text',
    content,
    created_at: id,
    data: {},
    ...more,
  })
  // Three messages, of which the last two count, so "Early" must not show. The link is reduced to
  // its words, the picture to "Image" and the file to its name.
  await service.next('GET /bots/:bot/messages', {
    body: {
      messages: [
        say('1', 'Early'),
        say('2', 'See [the plan](https://example.com) ![](https://example.com/a.png)'),
        say('3', '', { kind: 'file', data: { name: 'plan.pdf' } }),
      ],
      has_more: false,
    },
  })
  const row = page.getByRole('button', { name: 'Ann', exact: true })
  await userEvent.click(row, { button: 'right' })
  const preview = page.getByRole('region', { name: 'Preview of Ann' })
  await expect.element(preview).toHaveTextContent('AnnSee the plan Image📎 plan.pdf')
  // Neither a link to follow nor a picture to load may remain.
  expect(preview.element().querySelector('a, img')).toBeNull()
  expect((await service.requests()).at(-1)?.path).toContain(
    `/bots/${idOf('Ann')}/messages?page=true&limit=50`,
  )
})
