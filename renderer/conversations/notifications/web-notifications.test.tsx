/*
 * Runs several notification tabs inside one browser page, where they share storage, locks and
 * channels, and checks that together they show and chime once. The first tests build tabs with
 * mocked sound, display and attention and hand them notices or events directly. A later one mounts
 * the hook in a signed-in app and follows a real chat answer from event to click, and the last one
 * plays the actual sound. Timers and the clock are faked just where a wait or an interval decides
 * the outcome.
 */
import { expect, it, onTestFinished, vi } from 'vitest'
import { page, userEvent } from 'vitest/browser'
import type { Bot } from '#common/records/bot.ts'
import type { MeetingNotificationItem } from '#common/records/meeting-notification-item.ts'
import type { ThreadEvent } from '#common/records/thread-event.ts'
import { mount } from '#renderer/mount.test-support.ts'
import { signInPage } from '#renderer/signed-in-page.test-support.ts'
import { stopTimers } from '#renderer/stop-timers.test-support.ts'
import type { WebNotice } from './web-notification-state.ts'

const signedIn = await signInPage({ account: 'lively', botPace: 0 })
/**
 * Static imports would be evaluated before the sign-in above, so whatever follows it is loaded
 * dynamically.
 */
const { app } = await import('#renderer/app/app.ts')
const { account } = await import('#renderer/data/account.ts')
const { api } = account()
const { chatTransport, initialize, supabase } = await import('#renderer/data/client.ts')
const { connectEvents, watchEvents } = await import('#renderer/data/events.ts')
const { publishEvent } = await import('#renderer/data/events/event-bus.ts')
const { submitChat } = await import('#renderer/data/runs.ts')
const { setWebSoundsEnabled, subscribeWebSounds, webSoundsEnabled } = await import(
  '#renderer/data/web-notifications.ts'
)
const { Toaster } = await import('#renderer/kit/toaster.tsx')
const { createNoticeSound } = await import('./notice-sound.ts')
const { useWebNotifications } = await import('./use-web-notifications.ts')
const { createWebNotifications } = await import('./web-notifications.ts')

let notices = 0
/**
 * The counter gives each notice a key of its own; a repeated key would count as already told.
 */
const notice = (target = 'bot'): WebNotice => {
  notices += 1
  return {
    key: `message:${notices}`,
    kind: 'message',
    target,
    time: Date.now(),
    title: 'Travel',
    body: 'Hello',
  }
}

/** One of the user's tabs. All in this page share storage, locks and channels, as real ones do. */
function openTab(owner: string, { inFront = false, items = [] as MeetingNotificationItem[] } = {}) {
  const show = vi.fn()
  const hide = vi.fn()
  const chime = vi.fn()
  const sound = { isRunning: () => true, resume: async () => {}, close: async () => {}, chime }
  const attention = { isPageInFront: () => inFront, isMainViewWatched: () => inFront }
  // Reads the array anew on each call, so items that a test pushes later appear at the next read.
  const read = async () => [...items] as never
  const tab = createWebNotifications({ owner, read, sound, show, hide, attention })
  onTestFinished(tab.close)
  return { ...tab, show, hide, chime }
}

it('shows a notice once and chimes once, whichever tabs hear of it', async () => {
  const front = openTab('one', { inFront: true })
  const back = openTab('one')
  await front.setSounds(true)
  // Turning sounds on plays a sample, which doesn't count as the last sound in the shared state.
  expect(front.chime).toHaveBeenCalledOnce()
  await expect.poll(() => front.state().initialized).toBe(true)
  // The clock stands still from here on. The first of the three notices chimes, and the others are
  // 0 ms away from it, within the 1,500 ms of silence.
  const clock = vi.spyOn(Date, 'now').mockReturnValue(Date.now() + 2_000)
  onTestFinished(() => void vi.restoreAllMocks())

  const news = [notice(), notice(), notice()]
  await Promise.all(news.map((each) => front.receive(each)))
  await Promise.all(news.map((each) => back.receive(each)))
  expect(front.show).toHaveBeenCalledTimes(3)
  expect(back.show).not.toHaveBeenCalled()
  const chimes = () => front.chime.mock.calls.length + back.chime.mock.calls.length
  expect(chimes(), 'the sample, and one for the three').toBe(2)

  // An hour back, the last sound lies 3,600,000 ms ahead. The distance is taken without its sign,
  // so the next notice chimes instead of staying mute for that hour.
  clock.mockReturnValue(Date.now() - 3_600_000)
  await back.receive(notice())
  expect(chimes(), 'after the clock was set back').toBe(3)
})

it('calls nobody to what another tab shows, or to what was opened since', async () => {
  const front = openTab('two', { inFront: true })
  const back = openTab('two')
  await back.setSounds(true)
  // Drops the sample's chime, so that the later check sees the notices alone.
  back.chime.mockClear()
  front.setBot('bot')
  const [read, unread] = [notice('bot'), notice('other')]
  // However long the other tab takes to say what it shows.
  stopTimers()
  // A third channel of the same name overhears the answer. It listens before the query goes out,
  // so it can't miss it, and the stopped timers keep the 100 ms limit from ending the query first.
  const answered = new Promise((resolve) => {
    const listener = new BroadcastChannel('korvel:web-notifications:two')
    onTestFinished(() => listener.close())
    listener.onmessage = ({ data }) => data.type === 'view' && resolve(undefined)
  })
  const received = back.receive(read)
  await answered
  vi.runOnlyPendingTimers()
  vi.useRealTimers()
  await received
  expect(back.chime).not.toHaveBeenCalled()
  await back.receive(unread)
  const pending = ({ key }: WebNotice) => front.state().receipts[key]?.pending
  expect([read, unread].map(pending)).toEqual([false, true])
  // Opening the conversation clears its waiting receipt and hides that one notice; the other was
  // never pending, so `hide` isn't called for it.
  front.setBot('other')
  await expect.poll(() => pending(unread)).toBe(false)
  expect(front.hide.mock.calls).toEqual([[unread.key]])
})

it('passes over the meetings of before the first visit, and failed ones', async () => {
  const item = (id: string, revision = 1, kind = 'ready') => ({ id, revision, kind, title: id })
  const items = [item('old')]
  const { show, state } = openTab('three', { inFront: true, items })
  // The first read has to be passed over before more items are added, or they would count as old
  // news too.
  await expect.poll(() => state().initialized).toBe(true)
  // The key contains the revision, so the second revision of `old` is news again, while the failed
  // item is filtered out before it gets a receipt.
  items.push(item('old', 2), item('new'), item('broken', 1, 'failed'))
  publishEvent({ user_id: 'three', event_type: 'recordings', operation: 'INSERT' } as ThreadEvent)
  await expect.poll(() => show).toHaveBeenCalledTimes(2)
  expect(show.mock.calls.map(([{ key }]) => key)).toEqual(['meeting:old:2', 'meeting:new:1'])
  // The passed-over first revision has a receipt as well, beside the two that were shown.
  expect(Object.keys(state().receipts)).toHaveLength(3)
})

it('starts afresh from a state that it can’t read', () => {
  // This is valid JSON with receipts, but `enabled` isn't a boolean, so the whole state is
  // refused.
  localStorage.setItem('korvel:web-notifications:four', '{"receipts":{},"enabled":"yes"}')
  expect(openTab('four').state()).toEqual({ initialized: false, enabled: false, lastSound: 0, receipts: {} })
})

it('works where the browser stores nothing for the page', async () => {
  // Even reaching for the storage throws here. The tab then keeps its state in a variable of its
  // own and reads it from there.
  vi.spyOn(globalThis, 'localStorage', 'get').mockImplementation(() => {
    throw new DOMException('Access is denied for this document.', 'SecurityError')
  })
  onTestFinished(() => void vi.restoreAllMocks())
  const tab = openTab('five')
  await tab.setSounds(true)
  expect(tab.state().enabled).toBe(true)
})

function Page({ bots, viewed }: { bots: Bot[]; viewed: string | null }) {
  // Without a viewed conversation the page counts as having unread messages, which marks the icon.
  useWebNotifications(signedIn.owner, viewed, !viewed, bots)
  return <Toaster />
}

it('tells of an answer in another conversation and leads there, with sound once the user has allowed it', async () => {
  vi.spyOn(document, 'hasFocus').mockReturnValue(true)
  onTestFinished(() => void vi.restoreAllMocks())
  // The test page's own.
  const icon = document.querySelector('link[rel~="icon"]')
  // Has to be read before mounting, as the hook changes the address.
  const ownIcon = icon?.getAttribute('href')
  const session = await initialize()
  // Watching starts before the connection is made, so the first call can't be missed.
  const connected = new Promise((resolve) => onTestFinished(watchEvents(resolve)))
  if (session) onTestFinished(connectEvents(supabase(), session))
  await connected
  const bots = await api<Bot[]>('/bots')
  const { id = '', name = '' } = bots[0] ?? {}
  const { render, unmount } = mount(<Page bots={bots} viewed={null} />)
  expect(icon?.getAttribute('href')).toMatch(/^\/favicon-unread\.svg/)

  const changed = vi.fn()
  onTestFinished(subscribeWebSounds(changed))
  // Clicks of earlier test files in the same tab may have allowed it already.
  vi.spyOn(BaseAudioContext.prototype, 'state', 'get').mockReturnValueOnce('suspended')
  stopTimers()
  // Not awaited yet: the limit of 5,000 ms on starting the sound is a stopped timer, which the
  // next line has to run first.
  const refused = setWebSoundsEnabled(true)
  vi.runOnlyPendingTimers()
  vi.useRealTimers()
  await expect(refused).rejects.toThrow('Sound is blocked.')
  // The refusal comes before the shared state is changed, so sounds stay off.
  expect(webSoundsEnabled()).toBe(false)
  // Gives the page the user's touch that browsers ask for before they allow sound.
  await userEvent.click(document.body)
  await setWebSoundsEnabled(true)
  expect(webSoundsEnabled()).toBe(true)
  expect(changed).toHaveBeenCalled()

  const body = { content: 'Hello', mode: 'interrupt', request_id: crypto.randomUUID(), attachments: [] }
  await submitChat(signedIn.owner, id, body, chatTransport)
  await app().bots.refresh()
  const shown = page.getByRole('listitem').getByRole('button', { name })
  await expect.element(shown).toBeInTheDocument()
  // A busy computer takes longer to use the mouse than the notice stays.
  ;(shown.element() as HTMLElement).click()
  await expect.poll(() => app().get()).toMatchObject({ section: 'bots', selected: id })
  render(<Page bots={bots} viewed={id} />)
  expect(icon?.getAttribute('href')).toBe(ownIcon)
  unmount()
  // Without mounted notifications sounds read as off, although they were turned on above.
  expect(webSoundsEnabled()).toBe(false)
})

it('plays two notes', async () => {
  const sound = createNoticeSound()
  await userEvent.click(document.body)
  await sound.resume()
  const tones = vi.spyOn(OscillatorNode.prototype, 'start')
  sound.chime()
  // One oscillator plays both notes by changing its frequency from 660 to 880 after 0.16 seconds,
  // so it starts just once.
  expect(tones).toHaveBeenCalledOnce()
  await sound.close()
  // A closed output is no longer running, so this call returns before it makes a tone.
  sound.chime()
  expect(tones).toHaveBeenCalledOnce()
})
