/*
 * Checks how long a pending code is kept in session storage, and that whatever can't be used is
 * removed as well as ignored. Only Date is faked.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { pendingCodeKey, readPendingCode, savePendingCode } from './pending-code.ts'

const now = Date.UTC(2026, 4, 12, 9)
const email = 'mira@example.com'

beforeEach(() => void vi.useFakeTimers({ toFake: ['Date'], now }))
afterEach(() => {
  vi.useRealTimers()
  sessionStorage.clear()
})

test('a sent code is found again until it is ten minutes old', () => {
  savePendingCode({ email, sentAt: now })
  // Ten minutes are 600,000 milliseconds: one less still counts, the full number no longer does.
  vi.setSystemTime(now + 599_999)
  expect(readPendingCode()).toEqual({ email, sentAt: now })
  vi.setSystemTime(now + 600_000)
  expect(readPendingCode()).toBeUndefined()
  expect(sessionStorage.getItem(pendingCodeKey)).toBeNull()
})

test.each([
  ['from the future', JSON.stringify({ email, sentAt: now + 1 })],
  ['without a time', JSON.stringify({ email, sentAt: null })],
  ['with something else than an address', JSON.stringify({ email: 'mira example.com', sentAt: now })],
  ['with an endless address', JSON.stringify({ email: `${'m'.repeat(250)}@a.de`, sentAt: now })],
  ['that is no record', 'null'],
  ['that is no JSON', '{email'],
])('a stored code %s is thrown away', (_, stored) => {
  // Written past savePendingCode, so that broken text reaches the reader too.
  sessionStorage.setItem(pendingCodeKey, stored)
  expect(readPendingCode()).toBeUndefined()
  expect(sessionStorage.getItem(pendingCodeKey)).toBeNull()
})
