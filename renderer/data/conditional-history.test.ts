import { expect, test } from 'vitest'
import { createConditionalHistory } from './conditional-history.ts'

const path = '/bots/b1/messages?page=true&limit=50'
const envelope = (revision: string, data: unknown) => ({ _history: 1, revision, data })

test('asks for a held page by its revision and returns it when unchanged', () => {
  const { prepare } = createConditionalHistory()
  const first = prepare('api:ada', path, 'GET')
  expect(first.path).toBe(`${path}&conditional=true`)
  expect(first.accept(envelope('r 1', { messages: [1] }))).toEqual({ messages: [1] })

  const second = prepare('api:ada', path, 'GET')
  expect(second.path).toBe(`${path}&conditional=true&revision=r%201`)
  const unchanged = { _history: 1, revision: 'r 1', unchanged: true }
  const page = second.accept(unchanged)
  expect(page).toEqual({ messages: [1] })
  expect(second.accept(unchanged)).not.toBe(page)
  expect(() => second.accept({ ...unchanged, revision: 'r 2' })).toThrow('Invalid history validation')
  expect(() => second.accept({ _history: 1, revision: 'r 2' })).toThrow('Invalid history response')
  expect(second.accept([1, 2])).toEqual([1, 2])
})

test.each([
  ['ada', '/bots/b1/messages/m1/reaction', 'GET'],
  ['ada', '/bots/b1/messages', 'POST'],
  ['', '/bots/b1/messages', 'GET'],
])('leaves other requests alone: %s %s %s', (account, other, method) => {
  const prepared = createConditionalHistory().prepare(account, other, method)
  expect(prepared.path).toBe(other)
  expect(prepared.accept(envelope('r', 1))).toEqual(envelope('r', 1))
})

test('never keeps a page for another account', () => {
  const { prepare } = createConditionalHistory()
  const late = prepare('api:ada', '/bots/b1/messages', 'GET')
  prepare('api:ada', path, 'GET').accept(envelope('r', 1))
  prepare('api:bob', '/settings', 'POST')
  late.accept(envelope('late', 1))
  for (const read of [path, '/bots/b1/messages']) {
    expect(prepare('api:bob', read, 'GET').path).not.toContain('revision')
    expect(prepare('api:ada', read, 'GET').path).not.toContain('revision')
  }
})

test('forgets the pages stored first when there are too many or they are too large', () => {
  const { prepare } = createConditionalHistory(40, 3)
  const read = (bot: string, text: string) =>
    prepare('ada', `/bots/${bot}/messages`, 'GET').accept(envelope('r', text))
  const isHeld = (bot: string) => prepare('ada', `/bots/${bot}/messages`, 'GET').path.includes('revision')
  for (const bot of ['a', 'b', 'c', 'a', 'd']) read(bot, '12')
  expect(['a', 'b', 'c', 'd'].map(isHeld)).toEqual([true, false, true, true])
  read('e', '123456789012') // 28 bytes with its quotes: room for one of 8 beside it
  expect(['a', 'c', 'd', 'e'].map(isHeld)).toEqual([false, false, true, true])
  expect(read('f', 'x'.repeat(20))).toHaveLength(20)
  expect(['d', 'e', 'f'].map(isHeld)).toEqual([true, true, false])
})
