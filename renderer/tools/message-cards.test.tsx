/*
 * Mounts the hand-off card and the connection card in a real browser page and checks what the user
 * sees, and for hand-offs also which requests go out. One sign-in before all tests fills the
 * shared service, bot id and card modules. A test then wraps its data in a message, mounts a card
 * around it and queues the service's next answer before the click that uses it up.
 */
import { beforeAll, expect, test, vi } from 'vitest'
import { page, userEvent } from 'vitest/browser'
import '#renderer/styles/layers.css'
import type { Bot } from '#common/records/bot.ts'
import type { ChatMessage, ChatMessageData } from '#common/records/chat-message.ts'
import { mount } from '#renderer/mount.test-support.ts'
import { signInPage } from '#renderer/signed-in-page.test-support.ts'

let service: Awaited<ReturnType<typeof signInPage>>['service']
let botId = ''
/**
 * These `typeof import` types vanish at run time, so nothing on these lines loads the cards before
 * `beforeAll` has signed in.
 */
let cards: typeof import('./browser-handoff-card.tsx') &
  typeof import('./finish-browser-handoff.ts') &
  typeof import('./connection-card.tsx')

beforeAll(async () => {
  await page.viewport(1000, 700)
  ;({ service } = await signInPage({ account: 'lively' }))
  const { account } = await import('#renderer/data/account.ts')
  const [bot] = await account().api<Bot[]>('/bots')
  botId = bot?.id ?? ''
  cards = {
    ...(await import('./browser-handoff-card.tsx')),
    ...(await import('./finish-browser-handoff.ts')),
    ...(await import('./connection-card.tsx')),
  }
})

const message = (data: ChatMessageData): ChatMessage => ({
  id: 'm',
  role: 'assistant',
  kind: 'connection',
  content: 'Please sign in',
  created_at: '',
  data,
})
const button = (name: string) => page.getByRole('button', { name, exact: true })
/**
 * Keeps the writes these tests care about and cuts what stands before the resource, so a prefix on
 * the service's paths doesn't matter: `/api/bots/b1/browser-handoffs/h1` becomes
 * `/bots/b1/browser-handoffs/h1`.
 */
const sent = async () =>
  (await service.requests())
    .filter(({ method, path }) => method !== 'GET' && /disconnect|handoffs|connect$/.test(path))
    .map(({ method, path }) => `${method} ${path.replace(/^.*(?=\/(computer|bots|plugins)\/)/, '')}`)

test('a hand-off is answered after the browser is given back; a failure leaves it open', async () => {
  const { BrowserHandoffCard, finishBrowserHandoff } = cards
  const handoff = message({ handoff_id: 'h1', status: 'pending' })
  // The spy still calls the real function, so its results hold the promises that the test awaits
  // below.
  const onFinish = vi.fn((answer: 'done' | 'skipped') => finishBrowserHandoff(botId, handoff, answer))
  mount(<BrowserHandoffCard message={handoff} onOpen={() => {}} onFinish={onFinish} />)
  await service.next('POST /bots/:bot/browser-handoffs/:handoff', {
    status: 409,
    body: { detail: 'Try again' },
  })
  await userEvent.click(button('I’m done'))
  await expect.element(page.getByRole('alert')).toHaveTextContent('Try again')
  await service.next('POST /bots/:bot/browser-handoffs/:handoff', { body: { status: 'skipped' } })
  await userEvent.click(button('Skip'))
  // An entry appears as soon as a call has returned its promise. Two entries mean that the second
  // try has begun; the `await` below waits for its end.
  await expect.poll(() => onFinish.mock.results.length).toBe(2)
  expect(await onFinish.mock.results[1]?.value).toEqual({
    ...handoff,
    data: { handoff_id: 'h1', status: 'skipped' },
  })
  // Both tries send the same pair in the same order. The failed one had already given the browser
  // back, and the next one does so again.
  const answer = [`POST /computer/disconnect?bot_id=${botId}`, `POST /bots/${botId}/browser-handoffs/h1`]
  expect(await sent()).toEqual([...answer, ...answer])
})

test('an app is connected with the user’s consent, and stays so', async () => {
  const { ConnectionCard } = cards
  const app = { name: 'Mail', toolkit: 'gmail', run_id: 'r1' }
  // Stands in for the window that `open` returns, so no real tab opens and its navigation can be
  // checked.
  const tab = { closed: false, close: vi.fn(), document: {}, location: { replace: vi.fn() } }
  const open = vi.spyOn(window, 'open').mockReturnValue(tab as unknown as Window)
  const card = (data: ChatMessageData) => (
    <ConnectionCard message={message({ ...app, ...data })} botId={botId} botName="Milo" />
  )
  const { render } = mount(card({}))
  await userEvent.click(button('Authorize'))
  await service.next('POST /plugins/:slug/connect', { status: 503, body: { detail: 'Not now' } })
  await userEvent.click(button('Continue'))
  await expect.element(page.getByRole('alert')).toHaveTextContent('Not now')
  await service.next('POST /plugins/:slug/connect', {
    body: { url: 'https://sign-in.example/', connection_id: 'c1' },
  })
  await userEvent.click(button('Continue'))
  await expect.element(page.getByText('Waiting for Mail authorization…')).toBeVisible()
  // Exactly once over both tries: the one that failed with 503 sent the tab nowhere.
  expect(tab.location.replace).toHaveBeenCalledExactlyOnceWith('https://sign-in.example/')
  await expect.element(button('Reopen')).toHaveFocus()

  // Forgets the earlier calls but keeps the fake tab as the return value, so the last call can
  // only come from Reopen.
  open.mockClear()
  await userEvent.click(button('Reopen'))
  expect(open.mock.lastCall?.[0]).toBe('https://sign-in.example/')
  render(card({ connected: true }))
  await expect.element(page.getByText('Added')).toBeVisible()
  // Once the card has shown the app as added, a message that says otherwise doesn't undo it.
  render(card({ connected: false }))
  await expect.element(page.getByText('Added')).toBeVisible()
})

test.each<[string, ChatMessageData, string]>([
  ['a page that is ready', { url: 'https://a.example' }, 'Reopen'],
  ['an expired page', { url: 'https://a.example', auth_status: 'expired' }, 'Authorize'],
  ['a page past its time', { url: 'https://a.example', expires_at: '2020-01-01T00:00:00Z' }, 'Authorize'],
  ['a time that can’t be read', { url: 'https://a.example', expires_at: 'soon' }, 'Authorize'],
  ['a time far ahead', { url: 'https://a.example', expires_at: '2999-01-01T00:00:00Z' }, 'Reopen'],
])('a connection card with %s offers what is left to do', async (_, data, offered) => {
  mount(<cards.ConnectionCard message={message({ toolkit: 'crm', ...data })} botId={botId} botName="Milo" />)
  // `toBeVisible` passes at first sight, so a button that changes right after mounting would slip
  // through. A `setTimeout` of more than 2,147,483,647 ms, about 24.8 days, fires almost at once;
  // a single timer set for the year 2999 would show its effect within this pause.
  await new Promise((resolve) => setTimeout(resolve, 50))
  await expect.element(button(offered)).toBeVisible()
})
