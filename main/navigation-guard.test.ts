/*
 * Checks which addresses may take the page's place, and that the guard stops the others and passes
 * them on. The second test puts a plain event emitter where Electron's contents would be, emits
 * navigation events by hand and reads the outcome from spies.
 */
import { EventEmitter } from 'node:events'
import type { WebContents } from 'electron'
import { expect, test, vi } from 'vitest'
import { belongsToPage, guardNavigation } from './navigation-guard.ts'

const file = 'file:///Applications/Tandelo/page.html'
const server = 'http://localhost:5173/'

test.each([
  [file, 'file:///Applications/Tandelo/page.html#settings', true],
  [file, 'file:///Applications/Tandelo/other.html', false],
  [file, 'file://server/Applications/Tandelo/page.html', false],
  [file, 'https://example.com/Applications/Tandelo/page.html', false],
  [server, 'http://localhost:5173/meetings?id=1', true],
  [server, 'http://localhost:5174/', false],
  [server, 'https://localhost:5173/', false],
  [server, 'file:///page.html', false],
  [server, 'blob:http://localhost:5173/1', false],
  [server, 'not an address', false],
])('from %s to %s: %s', (page, address, expected) => {
  expect(belongsToPage(page, address)).toBe(expected)
})

test('follows links that lead elsewhere outside, and leaves frames inside the page alone', () => {
  const setWindowOpenHandler = vi.fn<WebContents['setWindowOpenHandler']>()
  const contents = Object.assign(new EventEmitter(), { setWindowOpenHandler })
  const follow = vi.fn()
  guardNavigation(contents as unknown as WebContents, { pageUrl: file, follow })

  const isPrevented = (name: string, url: string, isMainFrame = true) => {
    const preventDefault = vi.fn()
    contents.emit(name, { url, isMainFrame, preventDefault })
    return preventDefault.mock.calls.length > 0
  }
  expect(isPrevented('will-navigate', file)).toBe(false)
  // Only the frame flag spares this one; in the main frame an https address never matches a page
  // from a file.
  expect(isPrevented('will-redirect', 'https://example.com/frame', false)).toBe(false)
  expect(isPrevented('will-navigate', 'https://example.com/link')).toBe(true)
  expect(isPrevented('will-redirect', 'file:///Downloads/evil.html')).toBe(true)
  const [open] = setWindowOpenHandler.mock.lastCall ?? []
  expect(open?.({ url: 'https://example.com/new' } as Electron.HandlerDetails)).toEqual({ action: 'deny' })
  // The whole list is compared, so the first two navigations must not have been followed either.
  expect(follow.mock.calls.flat()).toEqual([
    'https://example.com/link',
    'file:///Downloads/evil.html',
    'https://example.com/new',
  ])
})
