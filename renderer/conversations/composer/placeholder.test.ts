/*
 * Checks which placeholder an empty composer shows, one table row for each situation. A row
 * changes a few fields of the first place and may add a reply, visible messages and files, so the
 * rows also fix which of these wins.
 */
import { expect, test } from 'vitest'
import type { ChatMessage } from '#common/records/chat-message.ts'
import { firstPlace, type Place } from '#renderer/app/place.ts'
import { testBot } from '#renderer/workspace.test-support.ts'
import { placeholderFor } from './placeholder.ts'

const message = (id: string, fields: Partial<ChatMessage> = {}): ChatMessage => ({
  ...{ id, role: 'assistant', kind: 'text', content: id, data: {}, created_at: '2027-01-04T09:00:00Z' },
  ...fields,
})
const question = message('question', { kind: 'question', data: { options: ['Now', 'Later'] } })
/**
 * Stands after the question as a user's message, which closes it; `placeholderFor` goes by role
 * and order, not by `reply_to`.
 */
const answer = message('answer', { role: 'user', reply_to: 'question' })

type Situation = Partial<Place> & { reply?: ChatMessage }
type Case = [text: string, situation: Situation, visible?: ChatMessage[], hasFiles?: boolean]

test.each<Case>([
  ['Message Nora…', {}],
  ['Message Nora…', {}, [question, answer]],
  ['Type your own answer', {}, [question]],
  ['Add a message, or hit send', {}, [question], true],
  ['Reply…', { reply: question }, [question], true],
  ['Message AI team…', { referenceGroup: { kind: 'meetings', ids: ['a'] }, reply: question }],
  ['Message AI team…', { section: 'team' }],
  ['Ask about your meetings…', { section: 'meetings' }, [question], true],
  ['Ask about your actions…', { section: 'action-items' }],
])('%s', (text, { reply = null, ...change }, visible = [], hasFiles = false) => {
  // The row's fields come last, so they replace those of the first place.
  const place = { ...firstPlace(false), ...change }
  expect(placeholderFor(place, { bot: testBot('Nora'), visible, reply, hasFiles })).toBe(text)
})
