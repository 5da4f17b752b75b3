/*
 * Feeds thread events to the message notifier and checks which messages it announces and what it
 * reads for that. `start` gives it a fake reader, sink and view check; `tell` passes events in,
 * lets the lookups finish and returns the bodies of all notifications so far. A null event names
 * no message, but makes the notifier try again what is still waiting.
 */
import { expect, it, vi } from 'vitest'
import { AnswerError } from '#common/answer-error.ts'
import type { Bot } from '#common/records/bot.ts'
import type { ChatMessage } from '#common/records/chat-message.ts'
import type { ThreadEvent } from '#common/records/thread-event.ts'
import { createMessageNotifier, type NotificationSink } from './message-notifier.ts'

const bot = { id: 'bot', name: 'Travel', color: '#dc9e7e', avatar: '' } as Bot
/**
 * Each event gets a fresh id, so two for the same message can only be matched by `entity_id`.
 */
const inserted = (entity_id: string, details: Partial<ThreadEvent> = {}): ThreadEvent => ({
  id: crypto.randomUUID(),
  user_id: 'ada',
  event_type: 'messages',
  operation: 'INSERT',
  entity_id,
  bot_id: 'bot',
  ...details,
})

/** A notifier for conversations that hold `messages`, and what it has announced. */
function start(messages: Record<string, Partial<ChatMessage>>, known: Bot[] = [bot]) {
  // Built anew at each read, so a test can change `messages` midway. A message's id is its content
  // unless the test says otherwise.
  const conversation = () =>
    Object.entries(messages).map(([id, message]) => ({
      id,
      role: 'assistant',
      kind: 'text',
      content: id,
      data: {},
      ...message,
    }))
  // Any path but `/bots` gets the whole conversation, so the notifier has to find its message in
  // it, or find it missing.
  const read = vi.fn(async (path: string) => (path === '/bots' ? [bot] : conversation()))
  const notify = vi.fn<NotificationSink>(async () => {})
  const viewed = vi.fn(() => false)
  const notifier = createMessageNotifier('ada', read as <Answer>(path: string) => Promise<Answer>, notify, {
    bots: () => known,
    viewed,
  })
  // The mocks resolve without real waiting, so their promise callbacks have run before this
  // timeout fires.
  const settle = () => new Promise((resolve) => setTimeout(resolve))
  const tell = async (...events: (ThreadEvent | null)[]) => {
    for (const event of events) notifier.event(event)
    await settle()
    // Failed attempts are calls too, and are listed here with the others.
    return notify.mock.calls.map(([{ body }]) => body)
  }
  return { tell, read, notify, viewed, close: notifier.close }
}

it('announces a new message once, with its bot’s name and face', async () => {
  // No bots are known at first, which forces the read of `/bots`. The id holds a question mark to
  // show that it is escaped in the path.
  const { tell, notify, read } = start({ 'a?b': { content: 'There is a **train** at 9:12' } }, [])
  await tell(inserted('a?b'), inserted('a?b'), null)
  await tell(inserted('a?b'))
  expect(notify.mock.calls).toEqual([
    [
      {
        owner: 'ada',
        bot: 'bot',
        id: 'a?b',
        title: 'Travel',
        body: 'There is a train at 9:12',
        avatar: '',
        color: '#dc9e7e',
      },
    ],
  ])
  expect(read.mock.calls.map(([path]) => path)).toEqual(['/bots', '/bots/bot/messages?around=a%3Fb'])
})

it('is silent about what is no news', async () => {
  const { tell, read } = start({
    own: { role: 'user' },
    exchange: { kind: 'bot_exchange' },
    silent: { data: { silent: true } },
  })
  const events = ['own', 'exchange', 'silent', 'missing'].map((id) => inserted(id))
  expect(await tell(...events, inserted('x', { bot_id: 'unknown' }))).toEqual([])
  // The events above needed lookups; those below must be turned down without any.
  read.mockClear()
  await tell(
    null,
    inserted('y', { user_id: 'bob' }),
    inserted('y', { operation: 'DELETE' }),
    inserted('y', { event_type: 'jobs' }),
  )
  expect(read).not.toHaveBeenCalled()
})

it('asks once for a message that is gone', async () => {
  const { tell, read } = start({})
  // A 404 is final, unlike the failed read in the offline test, which is tried again.
  read.mockRejectedValue(new AnswerError('No such message', 404))
  await tell(inserted('a'))
  await tell(null, null)
  expect(read).toHaveBeenCalledOnce()
})

it.each([
  ['only files', { content: '', data: { attachments: [{}] } }, 'Sent an attachment'],
  ['nothing', { content: ' ' }, 'New message'],
])('names a message of %s', async (_, message, body) => {
  expect(await start({ a: message as Partial<ChatMessage> }).tell(inserted('a'))).toEqual([body])
})

it('waits until a message is written and can be read and shown, and then needs any event', async () => {
  const messages: Record<string, Partial<ChatMessage>> = {
    a: { content: 'Half a', data: { streaming: true } },
  }
  const { tell, read, notify } = start(messages)
  expect(await tell(inserted('a'))).toEqual([])
  messages.a = { content: 'Half a sentence no more' }
  read.mockRejectedValueOnce(new Error('offline'))
  expect(await tell(null)).toEqual([])
  notify.mockRejectedValueOnce(new Error('No window'))
  // An event of another type, for another entity, still sets off the waiting message, whose
  // notification fails this time.
  await tell(inserted('b', { event_type: 'settings' }))
  // The same body twice: the failed attempt, then the one that succeeds.
  expect(await tell(null)).toEqual(['Half a sentence no more', 'Half a sentence no more'])
  await tell(null)
  expect(notify).toHaveBeenCalledTimes(2)
})

it('never announces what was read on screen, even while it was being looked up', async () => {
  const { tell, viewed, notify, read, close } = start({ a: {}, b: {}, c: {} })
  // Seen when its event comes, the message is dropped for good without being read.
  viewed.mockReturnValueOnce(true)
  await tell(inserted('a'))
  await tell(inserted('a'), null)
  expect(read).not.toHaveBeenCalled()
  // Not in view when the event comes, but in view once the lookup is done.
  viewed.mockReturnValueOnce(false).mockReturnValueOnce(true)
  await tell(inserted('b'), null)
  // Not awaited, so that `close` comes while the lookup is still under way.
  const telling = tell(inserted('c'))
  close()
  await telling
  expect(notify).not.toHaveBeenCalled()
})
