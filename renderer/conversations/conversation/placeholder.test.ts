import { expect, test } from 'vitest'
import type { ChatMessage } from '#common/records/chat-message.ts'
import { type AppState, initialAccountState, initialWindowState } from '#renderer/app/state.ts'
import { testBot } from '#renderer/shell/app.test-support.ts'
import { placeholderFor } from './placeholder.ts'

const message = (id: string, fields: Partial<ChatMessage> = {}): ChatMessage => ({
  ...{ id, role: 'assistant', kind: 'text', content: id, data: {}, created_at: '2027-01-04T09:00:00Z' },
  ...fields,
})
const question = message('question', { kind: 'question', data: { options: ['Now', 'Later'] } })
const answer = message('answer', { role: 'user', reply_to: 'question' })

type Case = [text: string, state: Partial<AppState>, visible?: ChatMessage[], hasFiles?: boolean]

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
])('%s', (text, change, visible = [], hasFiles = false) => {
  const state = { ...initialWindowState(), ...initialAccountState(false), ...change }
  expect(placeholderFor(state, { bot: testBot('Nora'), visible, hasFiles })).toBe(text)
})
