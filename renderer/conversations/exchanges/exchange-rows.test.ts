/*
 * Checks how exchange markers are gathered into rows and how stored message content is read as
 * text. The helpers build messages from a time alone, which serves as id, content and moment at
 * once, so the cases read like a timetable.
 */
import { expect, test } from 'vitest'
import type { ChatMessage } from '#common/records/chat-message.ts'
import { exchangeText } from './exchange-text.ts'
import { groupExchangeMessages } from './group-exchange-messages.ts'

const at = (time: string) => {
  const [hours = 0, minutes = 0] = time.split(':').map(Number)
  // Hours before 6 fall on the next day, so 00:05 comes 15 minutes after 23:50 and only midnight
  // parts them.
  return new Date(2026, 2, hours < 6 ? 11 : 10, hours, minutes).toISOString()
}

function message(id: string, kind: ChatMessage['kind'], data: ChatMessage['data'] = {}): ChatMessage {
  const created_at = at(id)
  return { id, kind, role: 'assistant', content: id, created_at, data }
}
/**
 * `data` comes last, so a case can name another peer.
 */
const marker = (id: string, data: ChatMessage['data'] = {}) =>
  message(id, 'bot_exchange', { peer_bot: 'b', ...data })

// The numbers count the exchanges in each row; 0 is an ordinary message. The first chain spans 50
// minutes, but each pause is only 25.
test.each([
  ['a chain as long as no pause is', [marker('10:00'), marker('10:25'), marker('10:50')], [3]],
  ['not over 30 minutes', [marker('10:00'), marker('10:31')], [1, 1]],
  ['not past midnight', [marker('23:50'), marker('00:05')], [1, 1]],
  ['not past a message', [marker('10:00'), message('10:01', 'text'), marker('10:02')], [1, 0, 1]],
  [
    'past what has no row',
    [
      marker('10:00'),
      message('10:01', 'error'),
      marker('10:02', { peer_bot: 'a' }),
      marker('10:03', { peer_session: 's' }),
      marker('10:04'),
    ],
    [2],
  ],
])('markers of an exchange join: %s', (_, messages, sizes) => {
  const rows = groupExchangeMessages(messages, 'a')
  expect(rows.map(({ exchanges }) => exchanges.length)).toEqual(sizes)
  // A row stands for its first marker, as the very same object.
  expect(rows[0]?.message).toBe(rows[0]?.exchanges[0])
})

// Only a list of text parts is joined, by line breaks; other content has to come back unchanged.
test.each([
  ['[{"type":"text","text":"One"},{"type":"text","text":"Two"}]', 'One\nTwo'],
  ['[]', '[]'],
  ['[{"type":"image","text":"One"}]', '[{"type":"image","text":"One"}]'],
  ['[null]', '[null]'],
  ['**Plain**', '**Plain**'],
])('%s reads as %s', (content, text) => expect(exchangeText(content)).toBe(text))
