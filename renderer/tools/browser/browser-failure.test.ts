/*
 * Checks which sentence a user gets for a raw failure, including letter case, wrapped messages and
 * the length limit.
 */
import { expect, test } from 'vitest'
import { describeBrowserFailure } from './browser-failure.ts'

const reconnect = 'Browser disconnected. Click the preview to reconnect.'
const unknown = 'Could not connect to the browser. Please try again.'

// The two runs of 40 and 44 letters make exactly 85 with the single space that is left between
// them, which still passes; 86 don't.
test.each([
  ['An Update is waiting', 'Browser update pending. Try again when active work finishes.'],
  ["Error invoking remote method 'open-computer': Error: Browser closed", reconnect],
  ['This address has EXPIRED.', reconnect],
  ['The backend took too long to respond.', 'Browser connection timed out. Please try again.'],
  [`${'x'.repeat(40)}\n  ${'y'.repeat(44)}`, `${'x'.repeat(40)} ${'y'.repeat(44)}`],
  ['x'.repeat(86), unknown],
  ['Traceback (most recent call last)', unknown],
])('%j is told as %j', (message, text) => {
  expect(describeBrowserFailure(new Error(message))).toBe(text)
})
