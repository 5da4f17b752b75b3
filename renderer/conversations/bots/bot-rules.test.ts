/*
 * Exercises the plain functions behind the bot screens without rendering anything or calling a
 * service. Hand-made records go into one rule at a time, and the names, ids or colours that come
 * out are compared in order, so the expectations also pin down how ties are settled.
 */
import { describe, expect, test } from 'vitest'
import type { ChatMessage } from '#common/records/chat-message.ts'
import { AVATAR_PALETTE } from '#renderer/data/avatar-colors.ts'
import { botSections } from './bot-order.ts'
import { makeBot } from './bots.test-support.tsx'
import { latestChatMessages } from './latest-chat-messages.ts'
import { newBotColor } from './new-bot-color.ts'
import { activeOption, newChatOptions } from './new-chat-options.ts'

test('the phone lists who was pinned first, then who was active last', () => {
  // Z stands before Y with the same pin time, so only the comparison of ids can put Y first. X has
  // no pin time and falls back to its creation on 01-01, which makes it the earliest. New falls
  // back likewise to 01-05 and passes Old with 01-02.
  const bots = [
    makeBot('Old', { updated_at: '2026-01-02' }),
    makeBot('New', { updated_at: '', created_at: '2026-01-05' }),
    makeBot('Hidden', { hidden: true, pinned: true }),
    makeBot('Z', { pinned: true, pinned_at: '2026-01-03' }),
    makeBot('Y', { pinned: true, pinned_at: '2026-01-03' }),
    makeBot('X', { pinned: true, pinned_at: null, created_at: '2026-01-01' }),
  ]
  expect(botSections(bots).map(({ data }) => data.map(({ name }) => name))).toEqual([
    ['X', 'Y', 'Z', 'New', 'Old'],
  ])
  // With nobody visible there is no section at all, not a section with an empty list.
  expect(botSections(bots.filter(({ hidden }) => hidden))).toEqual([])
})

test('a preview shows the last two things said, without answers and traces of exchanges', () => {
  const say = (id: string, more: Partial<ChatMessage> = {}): ChatMessage => ({
    id,
    role: 'assistant',
    kind: 'text',
    content: id,
    created_at: id,
    data: {},
    ...more,
  })
  // Given out of order. 5 answers question 4, 6 is an exchange and 7 is blank without files, so
  // they drop out. 3 is blank too but carries a file. Of 1, 3 and 4, the last two remain.
  const messages = [
    say('4', { kind: 'question' }),
    say('1'),
    say('3', { role: 'user', content: ' ', data: { attachments: [{ name: 'a.pdf' } as never] } }),
    say('5', { role: 'user', reply_to: '4' }),
    say('6', { kind: 'bot_exchange' }),
    say('7', { content: '\n' }),
  ]
  expect(latestChatMessages(messages).map(({ id }) => id)).toEqual(['3', '4'])
})

test('a new bot gets the colour that the fewest have', () => {
  // One bot per colour, in capitals, since case must not matter. Without the bot at index 9 that
  // colour has no uses and wins; with all of them the counts tie and the first stays.
  const one = AVATAR_PALETTE.map((color) => ({ color: color.toUpperCase() }))
  expect(newBotColor(one.toSpliced(9, 1))).toBe(AVATAR_PALETTE[9])
  expect(newBotColor(one)).toBe(AVATAR_PALETTE[0])
})

describe('the options of a new chat', () => {
  const bots = [makeBot('Alice'), makeBot('Bo', { hidden: true }), makeBot('Malik')]
  // The last column is the index that Enter takes. " ali " skips the offer to create and lands on
  // 1; "zoe" would too, but has one option and is cut to 0. A chosen 7 is cut to 2.
  test.each([
    ['', null, ['+', 'Alice', 'Bo', 'Malik'], 0],
    [' ali ', null, ['+ali', 'Alice', 'Malik'], 1],
    ['ALICE', null, ['Alice'], 0],
    ['zoe', null, ['+zoe'], 0],
    ['ali', 7, ['+ali', 'Alice', 'Malik'], 2],
  ])('for "%s"', (query, chosen, names, active) => {
    const options = newChatOptions(bots, query)
    expect(options.map((option) => (option.kind === 'bot' ? option.bot.name : `+${option.name}`))).toEqual(
      names,
    )
    expect(activeOption(options, query, chosen)).toBe(active)
  })
})
