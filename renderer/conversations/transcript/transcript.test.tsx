/*
 * Tests the transcript's behaviour over time: reactions, the reply strip, typing dots, entrances
 * and the jump to a message. Small components wrap each hook and turn its result into text or
 * elements. The clock is faked and starts at one fixed moment, from which messages are dated in
 * seconds, so the tests can stop a millisecond before a change and then let it happen.
 */
import { startTransition, use, useEffect, useState } from 'react'
import { afterEach, beforeEach, expect, it, onTestFinished, vi } from 'vitest'
import type { ChatMessage } from '#common/records/chat-message.ts'
import { app } from '#renderer/app/app.ts'
import { mount } from '#renderer/mount.test-support.ts'
import { preferReducedMotion } from '#renderer/phone.test-support.ts'
import { useReplyPreview } from '../composer/use-reply-preview.ts'
import { ReactionBadge } from '../message/reaction-badge.tsx'
import { typingDue } from './typing-rule.ts'
import { useMessageEntrance } from './use-message-entrance.ts'
import { useMessageTarget } from './use-message-target.ts'
import { useTypingIndicator } from './use-typing-indicator.ts'
import { WorkingIndicator } from './working-indicator.tsx'

const opened = Date.parse('2026-01-01T12:00:00Z')
beforeEach(() => void vi.useFakeTimers({ now: opened }))
afterEach(() => void vi.useRealTimers())

/** Lets time pass, and React draw what came of it: it waits for its turn in the browser's real message queue. */
async function pass(milliseconds: number) {
  await vi.advanceTimersByTimeAsync(milliseconds)
  const { port1, port2 } = new MessageChannel()
  await new Promise((resolve) => {
    port1.onmessage = resolve
    port2.postMessage(null)
  })
}

/**
 * Negative seconds give a message from before the conversation was opened.
 */
const at = (seconds: number) => new Date(opened + seconds * 1_000).toISOString()
function message(id: string, seconds: number, details: Partial<ChatMessage> = {}): ChatMessage {
  return { id, role: 'assistant', kind: 'text', content: id, created_at: at(seconds), data: {}, ...details }
}

it('takes a reaction away slowly, and a changed one in again', async () => {
  const badge = (reaction: string | null) => <ReactionBadge reaction={reaction} label="" botReaction={null} />
  const { place, render } = mount(badge('👍'))
  const first = place.firstElementChild
  expect(first?.ariaLabel).toBe('Reaction 👍')
  render(badge('❤️'))
  // A new element, rather than new text in the old one, is what lets the entrance play again.
  expect(place.firstElementChild).not.toBe(first)
  render(badge(null))
  expect(place.querySelector('.leaving[aria-hidden=true]')?.textContent).toBe('❤️')
  // 179 and 1 make the 180 milliseconds for which a removed reaction stays, hidden from screen
  // readers.
  await pass(179)
  expect(place.textContent).toBe('❤️')
  await pass(1)
  expect(place.childElementCount).toBe(0)

  await preferReducedMotion()
  render(badge('👍'))
  render(badge(null))
  expect(place.childElementCount).toBe(0)
})

it('ticks once when the bot reacts while the user is looking', () => {
  const vibrate = vi.spyOn(navigator, 'vibrate').mockReturnValue(true)
  const visibility = vi.spyOn(document, 'visibilityState', 'get')
  onTestFinished(() => void vi.restoreAllMocks())
  // Both are needed: the state for code that reads it, and the event for code that listens.
  const look = (state: DocumentVisibilityState) => {
    visibility.mockReturnValue(state)
    document.dispatchEvent(new Event('visibilitychange'))
  }
  const badges = (...emoji: (string | null)[]) =>
    emoji.map((each, index) => (
      // biome-ignore lint/suspicious/noArrayIndexKey: each place is one message.
      <ReactionBadge key={index} reaction={each} label="" botReaction={each} feedbackEnabled />
    ))
  // Reactions that are there from the start cause no tick.
  const { render } = mount(badges('👍', null, null))
  expect(vibrate).not.toHaveBeenCalled()
  // Two messages change in one render, yet the device ticks once.
  render(badges('👍', '🎉', '🎉'))
  expect(vibrate).toHaveBeenCalledOnce()
  // Time moves on, so that the tick before can't be the reason for the silence that follows.
  vi.setSystemTime(opened + 1_000)
  vi.advanceTimersByTime(1_000)
  look('hidden')
  render(badges('❤️', '🎉', '🎉'))
  // Coming back doesn't make up for the change that was missed; the next one, seen live, ticks
  // again.
  look('visible')
  expect(vibrate).toHaveBeenCalledOnce()
  render(badges('🎉', '🎉', '🎉'))
  expect(vibrate).toHaveBeenCalledTimes(2)
})

function ReplyStrip({ reply, conversation }: { reply: string | null; conversation: string }) {
  return useReplyPreview(reply, conversation)
}

it('lets a reply strip close, but not into another conversation', async () => {
  const { place, render } = mount(<ReplyStrip reply="Hello" conversation="a" />)
  render(<ReplyStrip reply={null} conversation="a" />)
  // The text outlives its reply by 220 milliseconds, but a change of conversation removes it at
  // once.
  await pass(219)
  expect(place.textContent).toBe('Hello')
  await pass(1)
  expect(place.textContent).toBe('')
  render(<ReplyStrip reply="Hello" conversation="a" />)
  render(<ReplyStrip reply={null} conversation="b" />)
  expect(place.textContent).toBe('')
})

const sent = message('sent', 10, { role: 'user' })
// Each state is laid over an idle default, and a name that begins with dots continues a case above
// it. The sent message is from second 10: a reply from 9 leaves the dots due now, one from 11 ends
// them. For a run that started at second 1, a reply from 0 belongs to earlier work, while one from
// 2 is its own.
it.each([
  ['nothing goes on', { busy: false }, 'no'],
  ['a message was just sent', { submitted: sent }, 'now'],
  ['… and is newer than the last answer', { submitted: sent, latestReply: message('old', 9) }, 'now'],
  ['… and was answered', { submitted: sent, latestReply: message('new', 11) }, 'no'],
  ['the bot is at work and never answered', { busy: true }, 'soon'],
  ['… and hasn’t begun to write', { busy: true, latestReply: message('old', 0) }, 'no'],
  ['… and writes', { busy: true, latestReply: message('old', 0), startedAt: at(1) }, 'soon'],
  ['… and wrote', { busy: true, latestReply: message('new', 2), startedAt: at(1) }, 'no'],
])('knows whether the bot types when %s', (_, state, due) => {
  expect(typingDue({ busy: false, startedAt: null, submitted: null, latestReply: undefined, ...state })).toBe(
    due,
  )
})

type TypingProps = { messages: ChatMessage[]; submitted?: ChatMessage; startedAt?: string }
function Typing({ messages, submitted, startedAt }: TypingProps) {
  // A start time also stands for a busy bot, so the tests set one instead of two.
  const visible = useTypingIndicator('bot', Boolean(startedAt), startedAt, messages, submitted)
  return <WorkingIndicator visible={visible} activity="Reading" />
}

it('shows the dots at once after a message, and between two answers only when it takes a while', async () => {
  // Both marks are from the assistant and newer than the sent message, but neither counts as an
  // answer to it, or the dots would be missing below.
  const marks = [message('job', 20, { kind: 'job' }), message('exchange', 20, { kind: 'bot_exchange' })]
  const { place, render } = mount(<Typing messages={marks} submitted={sent} />)
  // The indicator may stay in the page while it leaves, so finding the element isn't enough.
  const isShown = () => place.querySelector('[role=status]:not(.leaving)') !== null
  expect(isShown()).toBe(true)

  const answer = message('first', 11)
  render(<Typing messages={[...marks, answer]} submitted={sent} startedAt={at(5)} />)
  expect(isShown()).toBe(false)
  await pass(100)
  expect(place.childElementCount).toBe(0)

  // The answer from second 11 is older than this run from 12, so the dots are due, but after 400
  // milliseconds.
  render(<Typing messages={[answer]} startedAt={at(12)} />)
  await pass(399)
  expect(isShown()).toBe(false)
  // A second answer arrives one millisecond before the dots would, and the wait begins anew: 399
  // more milliseconds show nothing, the next one does.
  render(<Typing messages={[answer, message('second', 13)]} startedAt={at(14)} />)
  await pass(399)
  expect(isShown()).toBe(false)
  await pass(1)
  expect(isShown()).toBe(true)
})

function Entering({ messages }: { messages: ChatMessage[] }) {
  const isEntering = useMessageEntrance('bot')
  return messages
    .filter(isEntering)
    .map(({ content }) => content)
    .join()
}

it('lets a message enter once: in its first second, whatever becomes of its id', async () => {
  const history = message('history', -1)
  // The request_id is what stays the same when the local id gives way to the saved one.
  const own = message('local', 1, { role: 'user', request_id: 'request' })
  const { place, render } = mount(<Entering messages={[history]} />)
  render(<Entering messages={[history, own]} />)
  expect(place.textContent).toBe('local')
  await pass(999)
  render(<Entering messages={[history, own, message('answer', 2)]} />)
  expect(place.textContent).toBe('local,answer')
  await pass(1)
  // A full second after its first drawing the message is done entering. Were it taken for a new
  // one under its new id, its content "local" would show here again. The answer was first drawn a
  // millisecond ago and still enters.
  render(<Entering messages={[history, { ...own, id: 'saved' }, message('answer', 2)]} />)
  expect(place.textContent).toBe('answer')
})

function Answered() {
  // The hook knows of all four messages, but "answer" gets no element below. None of them has a
  // reply_to; the question is the one right before the answer.
  useMessageTarget(['before', 'question', 'answer', 'after'].map((id, minute) => message(id, minute)))
  return ['before', 'question', 'after'].map((id) => <p key={id} id={`message-${id}`} />)
}

it('shows the question to whoever looks for its answer, which stands in it', async () => {
  const shown = new Set<string>()
  // A plain function, since an arrow function would not receive the element as its this.
  vi.spyOn(Element.prototype, 'scrollIntoView').mockImplementation(function (this: Element) {
    shown.add(this.id)
  })
  onTestFinished(() => void vi.restoreAllMocks())
  app().set({ messageTarget: { bot: 'bot', id: 'answer' } })
  mount(<Answered />)
  await pass(100)
  expect([...shown]).toEqual(['message-question'])
})

type Drawing = { code: Promise<void>; drawn: () => void }

/** What can't be shown before its code is there. */
function Late({ code, drawn, children }: Drawing & { children: string }) {
  // Called before the component suspends, so that it also reports drawings that never reach the
  // page.
  drawn()
  use(code)
  return children
}

function Arriving({ listen, ...drawing }: Drawing & { listen: (receive: () => void) => void }) {
  const [messages, setMessages] = useState<ChatMessage[]>([])
  const isEntering = useMessageEntrance('bot')
  // Hands the test a function that delivers the message. In a transition React keeps the old,
  // empty screen while the new one waits for its code.
  useEffect(() => listen(() => startTransition(() => setMessages([message('answer', 1)]))), [listen])
  return messages.map((shown) => (
    <Late key={shown.id} {...drawing}>
      {isEntering(shown) ? 'enters' : 'stands'}
    </Late>
  ))
}

it('lets a message enter whose first drawing was given up', async () => {
  const { promise: code, resolve: arrive } = Promise.withResolvers<void>()
  const drawn = vi.fn()
  const listen = vi.fn<(receive: () => void) => void>()
  const { place } = mount(<Arriving {...{ code, drawn, listen }} />)
  listen.mock.lastCall?.[0]()
  await expect.poll(() => drawn).toHaveBeenCalled()
  // Longer than the second an entrance lasts. The time must not count from the abandoned drawing,
  // or the message would merely stand there once its code arrives.
  await pass(2_000)
  expect(place.textContent).toBe('')
  arrive()
  await expect.poll(() => place.textContent).toBe('enters')
})
