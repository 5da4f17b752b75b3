/*
 * Drives the catalogue through its own methods, with scripted answers and fake timers, and checks
 * what its user would see. Time moves only when a test moves it, so steps that rest on a timer
 * need settle() before their result can be checked. Answers that a test holds back show what
 * happens when they arrive after the user has gone on.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import type { Plugin } from '#common/records/connected-apps.ts'
import type { ConnectResult } from '#renderer/data/connections.ts'
import { blockedPage } from '#renderer/data/external-links.ts'
import { startAccount } from '#renderer/workspace.test-support.ts'
import { type Catalogue, createCatalogue } from './catalogue.ts'

/**
 * The key under which an answer is filed and its requests are counted. The cursor comes last:
 * address('', 'Mail', '1') asks for what follows the first portion of Mail.
 */
const address = (search = '', category = '', cursor = '') =>
  `GET /plugins?search=${search}&connected=false&category=${category}&cursor=${cursor}`
const plugin = (slug: string, fields: Partial<Plugin> = {}): Plugin => ({
  slug,
  name: slug,
  description: '',
  is_connected: false,
  is_no_auth: false,
  ...fields,
})
const home = { groups: [{ name: 'Mail', total: 9, items: [plugin('gmail')] }], connected_count: 2 }

beforeEach(() => {
  vi.useFakeTimers()
  // Vitest runs the returned function after the test, so the fake clock doesn't leak into the next
  // one.
  return () => vi.useRealTimers()
})

function start() {
  const { account, answers, countOf } = startAccount()
  // Names neither a connection nor an address unless a test says otherwise, which add() has to
  // report as a failure.
  const connectApp = vi.fn(async (): Promise<ConnectResult> => ({}))
  const openExternal = vi.fn(async () => {})
  const onError = vi.fn()
  const catalogue = createCatalogue({ api: account.api, connectApp, openExternal, onError })
  answers[address()] = home
  const stop = catalogue.start()
  // Boils the state down to one value, in the order that the screen uses: the failure, then the
  // matches or the word "loading", then the slugs. Groups are flattened, so all views compare
  // alike.
  const shown = () => {
    const { data, loading, error, matches } = catalogue.store.getState()
    if (error) return error
    if (loading) return matches.length ? matches.map(({ slug }) => slug) : 'loading'
    return (data?.groups?.flatMap(({ items }) => items) ?? data?.items ?? []).map(({ slug }) => slug)
  }
  // The async variant lets promise callbacks run between the timers, so answers are taken in as
  // well.
  const settle = () => vi.advanceTimersByTimeAsync(250)
  return { catalogue, answers, countOf, connectApp, openExternal, onError, shown, settle, stop }
}

test('a search answers at once with what is known, and is asked for once', async () => {
  const { catalogue, answers, countOf, shown, settle } = start()
  await settle()
  expect(catalogue.store.getState().connectedCount).toBe(2)
  // Keeps the answer to "g" back until the one to "gm" is on screen.
  const late = Promise.withResolvers<unknown>()
  answers[address('g')] = () => late.promise
  answers[address('gm')] = { items: [plugin('gmail'), plugin('gmx')] }
  catalogue.search('g')
  // No answer yet: gmail is known from the home view and fits "g".
  expect(shown()).toEqual(['gmail'])
  await settle()
  catalogue.search('gma')
  // Replaces "gma" before its pause is over, so that word is never asked for.
  catalogue.search('gm')
  await settle()
  // The older request answers last and must not replace the newer list.
  late.resolve({ items: [plugin('late')] })
  await settle()
  expect(shown()).toEqual(['gmail', 'gmx'])
  expect(countOf(address('gma'))).toBe(0)

  // The home view comes back from what was read before, without a second request.
  catalogue.search('')
  expect(shown()).toEqual(['gmail'])
  await settle()
  expect(countOf(address())).toBe(1)
})

test('what is on screen stays while it is read again, also when that fails', async () => {
  const { catalogue, answers, onError, shown, settle } = start()
  // With nothing on screen yet, the failure itself is shown. Further down the same failure meets
  // rows that are already there: they stay, and onError is told instead.
  answers[address()] = new Error('Out of order')
  await settle()
  expect(shown()).toBe('Out of order')
  answers[address()] = home
  catalogue.reload()
  await settle()

  answers[address('', 'Mail')] = { items: [plugin('a')], next_cursor: '1' }
  // The cursor "1" is the one that the answer above handed out.
  answers[address('', 'Mail', '1')] = { items: [plugin('b')] }
  catalogue.openSection('Mail')
  await settle()
  await catalogue.more()
  expect(shown()).toEqual(['a', 'b'])
  answers[address('', 'Mail')] = new Error('Out of order')
  catalogue.reload()
  expect(shown()).toEqual(['a', 'b'])
  await settle()
  expect(shown()).toEqual(['a', 'b'])
  expect(onError).toHaveBeenCalledOnce()
})

test('an app is waited for until its account is there, or its user gave up', async () => {
  const { catalogue, answers, countOf, connectApp, openExternal, onError, settle } = start()
  const waiting = () => catalogue.pending.getState().pending.map(({ slug }) => slug)
  const gmail = plugin('gmail')
  await settle()
  await catalogue.add(gmail)
  expect(onError).toHaveBeenCalledOnce()

  connectApp.mockResolvedValue({ connection_id: 'c1', url: 'https://sign-in.example' })
  answers['GET /accounts'] = { items: [{ id: 'c1', status: 'INITIATED', service_slug: 'gmail' }] }
  await catalogue.add(gmail)
  // The app is already being waited for, so this second click must not open another page.
  await catalogue.add(gmail)
  expect(openExternal).toHaveBeenCalledOnce()
  await settle()
  expect(waiting()).toEqual(['gmail'])

  // The user is back in the window and the account is still not ACTIVE, which counts as giving up.
  dispatchEvent(new Event('focus'))
  await settle()
  expect(waiting()).toEqual([])

  // Only this one opening is blocked. Nobody can sign in on a page that never opened, so the wait
  // must end without a focus event.
  openExternal.mockImplementationOnce(async () =>
    blockedPage.setState({ address: 'https://sign-in.example' }),
  )
  await catalogue.add(gmail)
  await settle()
  expect(waiting(), 'the browser has blocked the page').toEqual([])

  await catalogue.add(gmail)
  const before = countOf(address())
  // This account names its app under toolkit and not under service_slug; the wait has to end for
  // this form too.
  answers['GET /accounts'] = { items: [{ id: 'c1', status: 'ACTIVE', toolkit: { slug: 'gmail' } }] }
  await vi.advanceTimersByTimeAsync(500)
  expect(waiting()).toEqual([])
  // The end of the wait reads the view again, exactly once.
  expect(countOf(address())).toBe(before + 1)
})

test('an app’s sign-in opens also where the service names no connection to wait for', async () => {
  const { catalogue, connectApp, openExternal, onError, settle } = start()
  await settle()
  connectApp.mockResolvedValue({ url: 'https://sign-in.example' })
  await catalogue.add(plugin('gmail'))
  expect(openExternal).toHaveBeenCalledWith('https://sign-in.example')
  expect(onError).not.toHaveBeenCalled()
})

test('the app that its user comes back from opens, and only that one', async () => {
  const { catalogue, answers, settle } = start()
  // The search also finds similar names. The wrong app stands first here, so taking the first
  // result would open gmail-backup.
  answers['GET /plugins?search=gmail'] = { items: [plugin('gmail-backup'), plugin('gmail')] }
  answers['GET /plugins?search=other'] = { items: [plugin('others')] }
  await catalogue.openReturned('other')
  expect(catalogue.store.getState().detail).toBeNull()
  await catalogue.openReturned('gmail')
  expect(catalogue.store.getState().detail?.slug).toBe('gmail')
  await settle()
})

test.each<[string, (catalogue: Catalogue) => void]>([
  ['searches', ({ search }) => search('hubspot')],
  ['opens another app', ({ openApp }) => openApp(plugin('slack'))],
  ['goes back to all apps', ({ closeApp }) => closeApp()],
])('whoever %s meanwhile isn’t led to the app that they came back from', async (_, goOn) => {
  const { catalogue, answers, settle } = start()
  // The lookup stays open while the user goes on, so its answer comes after their own choice.
  const late = Promise.withResolvers<unknown>()
  answers['GET /plugins?search=gmail'] = () => late.promise
  const lookup = catalogue.openReturned('gmail')
  goOn(catalogue)
  late.resolve({ items: [plugin('gmail')] })
  await lookup
  // Rules out gmail only, and doesn't ask for null, because one of the cases opens another app.
  expect(catalogue.store.getState().detail?.slug).not.toBe('gmail')
  await settle()
})
