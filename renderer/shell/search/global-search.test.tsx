/*
 * Runs the search field in a real browser page against a test service, and checks the row helpers
 * directly. Search stands in for the app by holding the query, while shared mocks record what was
 * opened. Rows are read from the DOM in their order, and the service's own log tells which
 * searches were sent, so both the list and the number of requests can be checked.
 */
import { useState } from 'react'
import { beforeEach, expect, test, vi } from 'vitest'
import { page, userEvent } from 'vitest/browser'
import type { Bot } from '#common/records/bot.ts'
import { mount } from '#renderer/mount.test-support.ts'
import { signInPage } from '#renderer/signed-in-page.test-support.ts'
import { stopTimers } from '#renderer/stop-timers.test-support.ts'

/**
 * The modules below are imported dynamically so that they load after signInPage has finished;
 * static imports would be evaluated before it.
 */
const { service } = await signInPage({ account: 'lively' })
const { account } = await import('#renderer/data/account.ts')
const { api } = account()
const { excerpt, globalSearchRows } = await import('./search-rows.ts')
const { GlobalSearch } = await import('./global-search.tsx')

const bots = await api<Bot[]>('/bots')
const opened = { onBot: vi.fn(), onHit: vi.fn(), onDestination: vi.fn() }
// The mocks are shared by the tests, and several of them count calls, so each test starts from
// zero.
beforeEach(() => Object.values(opened).forEach((open) => void open.mockReset()))

const field = page.getByRole('combobox', { name: 'Search everything' })
const rows = () =>
  [...document.querySelectorAll('[role="option"] strong')].map(({ textContent }) => textContent)
const selected = () => document.querySelector('[aria-selected="true"] strong')?.textContent
/**
 * Gives the terms still URL-encoded, in the order of the requests; other requests yield no entry.
 */
const searches = async () =>
  (await service.requests()).flatMap(({ path }) => /\/search\?q=(.*)/.exec(path)?.[1] ?? [])

function Search() {
  const [query, setQuery] = useState('')
  return <GlobalSearch {...opened} bots={bots} query={query} onQuery={setQuery} />
}

test('lists every bot and place at first, and goes round them by key', async () => {
  mount(<Search />)
  const names = bots.map(({ name }) => name)
  expect(rows()).toEqual([...names, 'Meetings', 'Actions', 'Settings', 'Apps'])

  await userEvent.click(field)
  // The first row is selected at the start, so one step up wraps round to the last.
  await userEvent.keyboard('{ArrowUp}')
  expect(selected()).toBe('Apps')
  // Enter opens Apps, the step down wraps to the first bot, and the second Enter opens that.
  await userEvent.keyboard('{Enter}{ArrowDown}{Enter}')
  expect(opened.onDestination).toHaveBeenCalledExactlyOnceWith('plugins')
  expect(opened.onBot).toHaveBeenCalledExactlyOnceWith(bots[0]?.id)
  // An empty term is never sent to the service.
  expect(await searches()).toEqual([])
})

test('asks once when the typing pauses, and puts what the service found between bots and places', async () => {
  mount(<Search />)
  // However slowly the computer types.
  stopTimers()
  await userEvent.fill(field, '  Launch')
  await userEvent.type(field, ' PLAN ')
  await expect.element(field).toHaveValue('  Launch PLAN ')
  // As long as the pause that useSearchResults waits for, so the one pending timer fires.
  await vi.advanceTimersByTimeAsync(200)
  vi.useRealTimers()
  await expect.element(page.getByText('Meeting notes')).toBeVisible()
  // "  Launch PLAN " is trimmed and lower-cased before it is encoded. One entry also proves that
  // the text typed before the pause was not sent by itself.
  expect(await searches()).toEqual(['launch%20plan'])
  await userEvent.keyboard('{Enter}')
  expect(opened.onHit).toHaveBeenCalledOnce()

  await userEvent.fill(field, 'meet')
  // Bots are matched on the same three fields as in globalSearchRows. Two places match "meet" as
  // well, Meetings by its title and Actions by its description, so more than local.length + 2 rows
  // means that the service's hits have arrived.
  const local = bots.filter(({ name, description, label }) => /meet/i.test(`${name} ${description} ${label}`))
  await expect.poll(() => rows().length).toBeGreaterThan(local.length + 2)
  expect(rows().slice(0, local.length)).toEqual(local.map(({ name }) => name))
  expect(rows().slice(-2)).toEqual(['Meetings', 'Actions'])
})

test.each([
  { who: 'the keyboard keeps its row', select: () => userEvent.keyboard('{ArrowUp}'), staysOnRow: true },
  {
    who: 'the pointer selects what it is at',
    select: () => page.getByRole('option').last().hover(),
    staysOnRow: false,
  },
])('$who when the service’s results come in above', async ({ select, staysOnRow }) => {
  // Holding the answer leaves only local rows at first, so that a row can be selected before the
  // hits push in above it.
  await service.next('GET /search', { hold: true })
  mount(<Search />)
  await userEvent.fill(field, 'meet')
  await select()
  await expect.poll(selected).toBe('Actions')
  // The index of Actions while it is the last row; the hits move it further down.
  const last = rows().length - 1
  await service.release()
  await expect.poll(() => rows().length).toBeGreaterThan(last + 1)
  // A key press stores the row's key, so the selection follows Actions. The pointer stores only an
  // index, so whatever now stands at that index is selected.
  expect(selected()).toBe(staysOnRow ? 'Actions' : rows()[last])
})

test('finds a bot by its name before those whose descriptions have it in a word', () => {
  // All four match, since "candidates" contains "ida". By name, Ida has it at 0 and Frida at 2;
  // Ines and Otto don't have it and keep their order.
  const names = ['Ines', 'Frida', 'Ida', 'Otto']
  const found = names.flatMap((name) =>
    bots.slice(0, 1).map((bot) => ({ ...bot, name, description: 'Answers candidates' })),
  )
  const listed = globalSearchRows({ bots: found, results: [], query: 'ida', preview: String })
  expect(listed.map(({ title }) => title)).toEqual(['Ida', 'Frida', 'Ines', 'Otto'])
})

test.each([
  [{ status: 503 }, 'The service is not available right now.'],
  [{ status: 200, body: null }, 'Something went wrong. Please try again.'],
])('keeps what it has when the service answers %o, and asks again on demand', async (answer, reason) => {
  // A 200 with null is a failure too, as only an array counts as results.
  await service.next('GET /search', answer)
  mount(<Search />)
  await userEvent.fill(field, 'settings')
  await expect.element(page.getByRole('alert')).toHaveTextContent(`Couldn’t search. ${reason} Retry`)
  // The places are matched locally, so they stay listed beside the error.
  expect(rows()).toEqual(['Settings'])
  await userEvent.click(page.getByRole('button', { name: 'Retry' }))
  await expect.element(field).toHaveFocus()
  await expect.poll(() => document.querySelector('[role="alert"], [role="status"]')).toBeNull()

  // The message quotes the query trimmed but in the user's own case, not the lower-cased term.
  await userEvent.fill(field, ' Xyzzy ')
  await expect.element(page.getByRole('status')).toHaveTextContent('No results for “Xyzzy”')
})

test('begins a long line shortly before what was searched for, to keep it in view', () => {
  const line = 'Booked: 9:06, coach 7, seat 42, by the window. The ticket is in your calendar.'
  expect(excerpt(line, 'seat', 48)).toBe(line)
  // "window" is at 39, so the cut is looked for from 39 - 18 - 1 = 20. The next space is at 22,
  // and the text begins after it, at "seat".
  expect(excerpt(line, 'Window', 18)).toBe('…seat 42, by the window. The ticket is in your calendar.')
  // Without spaces the cut falls exactly lead characters before the match: 12 - 5 = 7.
  expect(excerpt('この会議は来週の月曜日に延期されました', '延期', 5)).toBe('…の月曜日に延期されました')
})
