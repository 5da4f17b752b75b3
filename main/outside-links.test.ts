/*
 * Checks that `open` normalises web addresses and rejects the rest, while `follow` swallows the
 * refusal of `mailto:`.
 */
import { expect, test, vi } from 'vitest'
import { createOutsideLinks } from './outside-links.ts'

test('opens web addresses only', async () => {
  const openExternal = vi.fn().mockResolvedValue(undefined)
  const links = createOutsideLinks({ shell: { openExternal } })
  await links.open('https://example.com/a b')
  await expect(links.open('file:///bin/sh')).rejects.toThrow('Unsupported URL')
  await expect(links.open('example.com')).rejects.toThrow('Invalid URL')
  links.follow('mailto:ada@example.com')
  links.follow('http://example.com')
  // No wait is needed after `follow`: `open` reaches `openExternal` before its first await.
  expect(openExternal.mock.calls).toEqual([['https://example.com/a%20b'], ['http://example.com/']])
})
