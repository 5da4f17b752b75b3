import type { ChatMessage } from '#common/records/chat-message.ts'

/** What people and bots write to each other: short requests, and answers in markdown. */
const texts = [
  'Can you look at the notes of Monday and tell me what is still open?',
  [
    'Three things are **still open**:',
    '',
    '1. The launch date. Everyone left the call with a different one.',
    '2. The budget for the pilot, which *Hannah* wanted to check.',
    '3. Who writes to the first ten customers.',
    '',
    'Shall I put them into an agenda for tomorrow?',
  ].join('\n'),
  'Yes please, and compare the two offers.',
  [
    '## The two offers',
    '',
    '| | Start small | Shared plan |',
    '|---|---|---|',
    '| People | 5 | 20 |',
    '| Cost per month | €0 | €180 |',
    '| Notice | none | 30 days |',
    '',
    'I’d start small: see [their terms](https://example.com/terms). The export is one line:',
    '',
    '```\nexport --from monday --to friday --format csv\n```',
    '',
    '- Both keep the data in Europe',
    '- Neither has a `read-only` role yet',
  ].join('\n'),
]

export function sampleMessages(count: number, end = Date.now()): ChatMessage[] {
  const start = end - count * 60_000
  return Array.from({ length: count }, (_, index) => ({
    id: crypto.randomUUID(),
    role: index % 2 === 0 ? 'user' : 'assistant',
    kind: 'text',
    // No two are alike: what is remembered of one text must not make the next one cheaper.
    content: `${texts[index % texts.length]} (${index + 1})`,
    created_at: new Date(start + index * 60_000).toISOString(),
    data: {},
  }))
}
