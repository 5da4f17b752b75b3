/*
 * Checks the limit of 140 UTF-16 units, "…" included. The family takes 8: behind 131 letters it
 * fits, behind 132 it goes as a whole.
 */
import { expect, it } from 'vitest'
import { notificationPreview } from './notification-preview.ts'

const family = '👨‍👩‍👧'

it.each([
  ['  Two\n\n lines ', 'Two lines'],
  ['a'.repeat(140), 'a'.repeat(140)],
  ['a'.repeat(141), `${'a'.repeat(139)}…`],
  [`${'a'.repeat(138)} bcd`, `${'a'.repeat(138)}…`],
  [`${'a'.repeat(131)}${family}bcd`, `${'a'.repeat(131)}${family}…`],
  [`${'a'.repeat(132)}${family}bcd`, `${'a'.repeat(132)}…`],
])('shortens %j', (body, preview) => {
  expect(notificationPreview(body)).toBe(preview)
})
