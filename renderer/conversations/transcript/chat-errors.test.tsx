/*
 * Checks which text the user gets for an error, and which error messages of a conversation are
 * reported at all. The second part mounts the hook in an empty component and looks at the calls to
 * `notify`.
 */
import { expect, test, vi } from 'vitest'
import type { ChatMessage } from '#common/records/chat-message.ts'
import { chatErrorMessage, messageSendErrorMessage } from '#renderer/data/error-message.ts'
import { mount } from '#renderer/mount.test-support.ts'
import { useChatErrorToasts } from './chat-errors.ts'

const lost = 'Connection lost. Please try again.'
const unclear = 'Something went wrong. Please try again.'

// Readable text passes through unchanged up to 250 characters; one more and the general text
// replaces it. A plain object with a `message` isn't read as an error.
test.each([
  [new TypeError('Failed to fetch'), lost],
  ['The connection was lost', lost],
  ['Connection pool\nlost a worker', 'Connection pool\nlost a worker'],
  ['The agent is OFFLINE: Exception', lost],
  ['I ran into an error. Please try again.', unclear],
  ['Traceback (most recent call last)', unclear],
  ['Mail.swift:12 went wrong', unclear],
  [new Error('Native run lookup failed'), unclear],
  [{ message: 'Not an error' }, unclear],
  [new TypeError('answer is not iterable'), unclear],
  [new SyntaxError('Unexpected token <'), unclear],
  ['x'.repeat(250), 'x'.repeat(250)],
  ['x'.repeat(251), unclear],
])('%s is told as "%s"', (error, text) => expect(chatErrorMessage(error)).toBe(text))

test('a message that was saved is not called unsent', () => {
  expect(messageSendErrorMessage(new Error('Message saved, no run'))).toMatch(/^Message saved, but/)
  expect(messageSendErrorMessage('Message saved')).toBe('Message didn’t send. Please try again.')
})

/**
 * One function for all renders, so the hook's effect runs again because of the conversation or its
 * messages, not because of a new callback.
 */
const notify = vi.fn()
function Conversation({ bot, messages }: { bot: string; messages: ChatMessage[] }) {
  useChatErrorToasts(bot, messages, notify)
  return null
}

test('an error is told once, when it comes while its conversation is open', () => {
  // The content repeats the id, so the calls show which message was told. `time` is in
  // milliseconds from now: negative means before the conversation was opened.
  const say = (id: string, time: number, kind: ChatMessage['kind'] = 'error'): ChatMessage => {
    const created_at = new Date(Date.now() + time).toISOString()
    return { id, kind, role: 'assistant', content: id, created_at, data: {} }
  }
  const before = say('before', -1_000)
  const { render } = mount(<Conversation bot="a" messages={[before]} />)
  const messages = [before, say('text', 1_000, 'text'), say('new', 1_000)]
  render(<Conversation bot="a" messages={messages} />)
  // A copied array makes the effect run again with the same messages, and 'new' must not be told
  // twice.
  render(<Conversation bot="a" messages={[...messages]} />)
  render(<Conversation bot="b" messages={[say('elsewhere', -1_000)]} />)
  expect(notify.mock.calls.map(([content]) => content)).toEqual(['new'])
})
