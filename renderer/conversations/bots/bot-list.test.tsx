/*
 * Runs the bot list in a real browser page against a test service whose next answer to a given
 * request can be set to fail or get lost. showList stores the bots with the service and mounts the
 * list inside Shell, which holds the bots as the app would; choose then drives the context menu.
 * The tests compare what the list shows with what the service accepted, and cover focus, keyboard,
 * scrolling and touch.
 */
import { beforeEach, describe, expect, test, vi } from 'vitest'
import { page, userEvent } from 'vitest/browser'
import type { Bot } from '#common/records/bot.ts'
import { mount } from '#renderer/mount.test-support.ts'
import { signInPage } from '#renderer/signed-in-page.test-support.ts'
import '#renderer/styles/layers.css'
import { idOf, makeBot, Shell, storeBots } from './bots.test-support.tsx'

const { service } = await signInPage()
/**
 * Loaded dynamically because static imports would run before signInPage has finished.
 */
const { account } = await import('#renderer/data/account.ts')
const { app } = await import('#renderer/app/app.ts')
const { api } = account()
const { BotList } = await import('./bot-list.tsx')

const onSelect = vi.fn()
const onError = vi.fn()
const onMarkOpen = vi.fn()
/**
 * Matches part of the name, since a row's accessible name also contains its conversation line.
 */
const entry = (name: string) => page.getByRole('button', { name, exact: false })
/**
 * Reads the names in document order and skips inert items, which are no longer part of the usable
 * list.
 */
const names = () =>
  [...document.querySelectorAll('.bot-list li:not([inert]) .name')].map(({ textContent }) => textContent)

/**
 * Set on each render of Shell's child, so a test can change a bot without going through the list.
 */
let changeBot: (id: string, fields: Partial<Bot>) => void

async function showList(start: Bot[], drafts: Record<string, string> = {}) {
  // The service must know the bots before the list is mounted, because the menu's actions send
  // requests about them.
  await storeBots(api, start)
  mount(
    <Shell start={start}>
      {(list) => {
        changeBot = list.onChange
        return (
          <BotList
            {...list}
            selected={idOf('Bea')}
            drafts={drafts}
            avatar={() => null}
            onSelect={onSelect}
            onError={onError}
            onNew={() => {}}
            onMarkOpen={onMarkOpen}
          />
        )
      }}
    </Shell>,
  )
}

async function choose(bot: string, item: string) {
  await userEvent.click(entry(bot), { button: 'right' })
  await userEvent.click(page.getByRole('menuitem', { name: item }))
}

// The mocks are shared by the whole module, so calls left from one test would be counted in the
// next.
beforeEach(() => {
  onSelect.mockReset()
  onError.mockReset()
  onMarkOpen.mockReset()
})

test('shows pinned bots first, a line of each conversation, and no hidden bot', async () => {
  await showList(
    [
      makeBot('Ann', { preview: '**Done**, see [notes](https://example.com)' }),
      makeBot('Bea', { label: 'Travels' }),
      makeBot('Cy', { hidden: true }),
      makeBot('Di', { pinned: true, unread: 2 }),
      makeBot('Ed'),
      makeBot('Flo', { preview: 'Hello' }),
    ],
    { [idOf('Flo')]: 'Can _you_' },
  )
  // Di was given fourth but is pinned and so comes first; Cy is hidden and missing.
  expect(names()).toEqual(['Di', 'Ann', 'Bea', 'Ed', 'Flo'])
  // Four lines for five bots, as the pinned tile has none. Ann's preview loses its Markdown, Bea
  // shows her label, Ed has nothing to show yet, and Flo's draft wins over her preview.
  expect([...document.querySelectorAll('.line')].map(({ textContent }) => textContent)).toEqual([
    'Done, see notes',
    'Travels',
    'New conversation',
    'Draft: Can you',
  ])
  expect(document.querySelector('[aria-current]')?.textContent).toContain('Bea')
  expect(document.querySelectorAll('[aria-label="Unread activity"]')).toHaveLength(1)
})

test('pins and marks only what the service accepted', async () => {
  await showList([makeBot('Ann'), makeBot('Bea')])
  await service.next('PATCH /bots/:bot', { status: 403 })
  await choose('Bea', 'Pin')
  await expect.poll(() => onError).toHaveBeenCalledOnce()
  // The refused request never reached onChange, so the order is as before.
  expect(names()).toEqual(['Ann', 'Bea'])

  await choose('Bea', 'Pin')
  await expect.poll(names).toEqual(['Bea', 'Ann'])
  // Pinning replaced Bea's row by a tile with a new button, and focus followed. A tile's text is
  // the name alone, whereas a row's text goes on with the conversation line, as the check after
  // unpinning shows.
  expect(document.activeElement?.textContent).toBe('Bea')
  // Another device unpins it.
  changeBot(idOf('Bea'), { pinned: false })
  await expect.poll(names).toEqual(['Ann', 'Bea'])
  expect(document.activeElement?.textContent).toContain('BeaNew conversation')
  await choose('Ann', 'Mark as Unread')
  await expect.element(page.getByLabelText('Unread activity')).toBeVisible()
  await choose('Ann', 'Mark as Read')
  await expect.poll(() => document.querySelector('.unread-dot')).toBeNull()

  // Ann was marked unread and read, but Bea is the open bot, so nothing was reported about the
  // open conversation.
  expect(onMarkOpen).not.toHaveBeenCalled()
  await service.next('POST /bots/:bot/unread', { status: 403 })
  await choose('Bea', 'Mark as Unread')
  // The mark is announced before the service answers and taken back when it refuses: first true,
  // then false.
  await expect.poll(() => onMarkOpen.mock.calls).toEqual([[true], [false]])
})

test('renames a bot; a refusal keeps the dialog and what was typed', async () => {
  await showList([makeBot('Ann')])
  await choose('Ann', 'Rename Bot')
  await userEvent.fill(page.getByLabelText('Bot name'), ' Anna ')
  await service.next('PATCH /bots/:bot', { status: 422, body: { detail: 'Taken' } })
  await userEvent.keyboard('{Enter}')
  await expect.element(page.getByRole('alert')).toHaveTextContent('Taken')
  expect(names()).toEqual(['Ann'])
  // Nothing is typed again, so the new name can only come from what the dialog kept. It appears
  // without its outer spaces.
  await userEvent.keyboard('{Enter}')
  await expect.poll(names).toEqual(['Anna'])
  expect(document.querySelector('[role="dialog"]')).toBeNull()
})

test('a new chat closes the dialog for a name, which would cover it', async () => {
  await showList([makeBot('Ann')])
  await choose('Ann', 'Rename Bot')
  await expect.element(page.getByLabelText('Bot name')).toBeVisible()
  app().set({ modal: 'new' })
  await expect.element(page.getByRole('dialog')).not.toBeInTheDocument()
})

describe('deleting', () => {
  const confirm = async (bot: string) => {
    await choose(bot, 'Delete')
    // Looks inside the confirmation dialog, as the word also names the menu item.
    await userEvent.click(page.getByRole('alertdialog').getByText('Delete', { exact: true }))
  }

  test('the open bot opens the next one; a lost answer does no harm', async () => {
    await showList([makeBot('Ann'), makeBot('Bea'), makeBot('Cy', { pinned: true })])
    // The service carries out the deletion but its answer is lost, so the list has to find out
    // what happened.
    await service.next('DELETE /bots/:bot', { drop: 'answer' })
    await confirm('Bea')
    await expect.poll(names).toEqual(['Cy', 'Ann'])
    // The list shows Cy, Ann, Bea, and Cy is the first one left after Bea goes.
    expect(onSelect.mock.calls).toEqual([[idOf('Cy')]])
    await expect.poll(() => api<Bot[]>('/bots')).toHaveLength(2)
    expect(onError).not.toHaveBeenCalled()
  })

  test.each([
    ['the service refused', 'Not yours', []],
    ['nobody can say', 'Couldn’t confirm deletion. Refresh before trying again.', ['GET /bots']],
  ])('brings the bot back when %s', async (_, reason, alsoFailing) => {
    await showList([makeBot('Ann'), makeBot('Bea')])
    await service.next('DELETE /bots/:bot', { status: 403, body: { detail: 'Not yours' } })
    // With the list of bots unavailable as well, the outcome cannot be checked and the general
    // message replaces the service's own.
    for (const request of alsoFailing) await service.next(request, { status: 503 })
    await confirm('Ann')
    await expect.poll(() => onError).toHaveBeenCalledWith(expect.objectContaining({ message: reason }))
    await expect.poll(names).toEqual(['Ann', 'Bea'])
  })
})

test('the menu stays inside the window and works by keyboard', async () => {
  await showList([makeBot('Ann')])
  const row = entry('Ann').element() as HTMLElement
  // Asks for the menu one pixel from the bottom right corner, where it could not fit.
  row.dispatchEvent(
    new MouseEvent('contextmenu', { bubbles: true, clientX: innerWidth - 1, clientY: innerHeight - 1 }),
  )
  await expect.element(page.getByRole('menu')).toBeVisible()
  const { right, bottom } = page.getByRole('menu').element().getBoundingClientRect()
  // The menu was moved to leave 8 pixels on both sides; rounding absorbs fractions of a pixel.
  expect([innerWidth - right, innerHeight - bottom].map(Math.round)).toEqual([8, 8])

  const focused = () => document.activeElement?.textContent
  expect(focused()).toBe('Pin')
  // Going up from the first item wraps to the last. Two steps down then pass Pin and reach the
  // second item.
  await userEvent.keyboard('{ArrowUp}')
  expect(focused()).toBe('Delete')
  await userEvent.keyboard('{ArrowDown}{ArrowDown}')
  expect(focused()).toBe('Mark as Unread')
  await userEvent.keyboard('{Escape}')
  expect(document.activeElement).toBe(row)
  await userEvent.keyboard('{Shift>}{F10}{/Shift}')
  await expect.element(page.getByRole('menu')).toBeVisible()
  await userEvent.click(document.body, { position: { x: 300, y: 5 } })
  await expect.poll(() => document.querySelector('[role="menu"]')).toBeNull()
})

test('the menu stays while an answer scrolls the conversation beside it, and goes when its own list scrolls', async () => {
  await showList([makeBot('Ann')])
  const openMenu = () => userEvent.click(entry('Ann'), { button: 'right' })
  const conversation = document.body.appendChild(document.createElement('div'))
  await openMenu()
  conversation.dispatchEvent(new Event('scroll'))
  conversation.remove()
  // Can be clicked only if the menu survived the scroll event outside the list.
  await userEvent.click(page.getByRole('menuitem', { name: 'Pin' }))
  await expect.element(page.getByRole('list', { name: 'Pinned Bots' })).toBeVisible()

  await openMenu()
  document.querySelector('.bot-list')?.dispatchEvent(new Event('scroll'))
  await expect.element(page.getByRole('menu')).not.toBeInTheDocument()
})

test('a finger that rests on a bot opens its menu, and one that taps it the conversation', async () => {
  await showList([makeBot('Ann'), makeBot('Bea')])
  const bot = entry('Ann').element()
  const touch = (type: string) =>
    bot.dispatchEvent(new PointerEvent(type, { pointerType: 'touch', bubbles: true }))
  const click = () => bot.dispatchEvent(new MouseEvent('click', { bubbles: true }))
  const lift = () => {
    touch('pointerup')
    click()
  }
  touch('pointerdown')
  await expect.element(page.getByRole('menu')).toBeVisible()
  // The click that follows a long press must not open the conversation as well.
  lift()
  expect(onSelect).not.toHaveBeenCalled()
  touch('pointerdown')
  lift()
  expect(onSelect).toHaveBeenCalledOnce()

  // Not every browser makes a click of a finger that rested, and the next one may be a screen reader's.
  touch('pointerdown')
  await expect.element(page.getByRole('menu')).toBeVisible()
  touch('pointerup')
  // The click cannot be cancelled, so dispatchEvent returns true and the poll sees the call count.
  // It goes from 1 to 2 once a click gets through, and a swallowed one is simply repeated.
  await expect.poll(() => click() && onSelect.mock.calls.length).toBe(2)
})
