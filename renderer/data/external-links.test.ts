import { afterEach, expect, test, vi } from 'vitest'
import { createConnections } from './connections.ts'
import { createExternalLinks } from './external-links.ts'
import { timeLimits } from './time-limits.ts'

const limit = { timeoutMs: timeLimits.read }

afterEach(() => vi.restoreAllMocks())

test.each([
  ['https://example.com/a', 'https://example.com/a'],
  ['/terms', `${location.origin}/terms`],
  ['mailto:ada@example.com', 'mailto:ada@example.com'],
])('opens %s in a tab that knows nothing of the app', async (address, target) => {
  const open = vi.spyOn(window, 'open').mockReturnValue(null)
  await createExternalLinks(undefined).openExternal(address)
  expect(open).toHaveBeenCalledWith(target, '_blank', 'noopener,noreferrer')
})

test.each([
  'javascript:alert(1)',
  ' JavaScript:alert(1)',
  'data:text/html,x',
  'file:///etc/hosts',
  'http://[',
])('refuses %s', async (address) => {
  const open = vi.spyOn(window, 'open').mockReturnValue(null)
  const { openExternal, reserveTab } = createExternalLinks(undefined)
  await expect(openExternal(address)).rejects.toThrow('Unsupported URL')
  const tab = { closed: false, close: vi.fn(), location: { replace: vi.fn() } }
  reserveTab(address, tab as never)
  await expect(openExternal(address)).rejects.toThrow('Unsupported URL')
  expect(tab.close).toHaveBeenCalled()
  expect([open, tab.location.replace].map((call) => call.mock.calls)).toEqual([[], []])
})

test('leads the tab opened by the click to the page that the service answers', async () => {
  const { openExternal, reserveTab } = createExternalLinks(undefined)
  const open = vi.spyOn(window, 'open')
  const url = `${location.origin}/package.json`
  const api = vi.fn(async () => ({ url }))
  const { connectMeetingCalendar } = createConnections({
    api: () => api as never,
    desktop: undefined,
    reserveTab,
  })
  const connecting = connectMeetingCalendar('googlecalendar', { bot_id: 'b1', destination: 'meetings' })
  const tab = open.mock.results[0]?.value as Window
  expect(tab.document.title).toBe('Connecting to Tandelo')
  expect(tab.opener).toBeNull()
  await connecting
  expect(api).toHaveBeenCalledWith(
    '/plugins/googlecalendar-meetings/connect',
    'POST',
    { bot_id: 'b1' },
    limit,
  )
  await openExternal(url)
  await expect.poll(() => tab.location.href).toBe(url)
  expect(open).toHaveBeenCalledOnce()
  tab.close()
})

test.each([
  ['refuses to open a tab', null],
  ['has none left, because its user closed it', { document: {}, closed: true }],
])('keeps the service’s page for another click where the browser %s', async (_, tab) => {
  vi.spyOn(window, 'open')
    .mockReturnValueOnce(tab as never)
    .mockReturnValue(null)
  const { openExternal, reserveTab, blockedPage } = createExternalLinks(undefined)
  const url = 'https://example.com/allow'
  const api = () => (async () => ({ url })) as never
  await createConnections({ api, desktop: undefined, reserveTab }).connectApp('gmail')
  await openExternal(url)
  expect(blockedPage.getState()).toEqual({ address: url })
})

test.each([
  ['is already connected', async () => ({ connected: true, url: 'https://example.com' })],
  ['refuses', async () => Promise.reject(new Error('No such app'))],
])('closes the waiting tab when the service %s', async (_, answer) => {
  const tab = { document: {}, close: vi.fn() }
  vi.spyOn(window, 'open').mockReturnValue(tab as never)
  const reserveTab = vi.fn()
  const { connectApp } = createConnections({ api: () => answer as never, desktop: undefined, reserveTab })
  await connectApp('gmail').catch(() => {})
  expect(tab.close).toHaveBeenCalled()
  expect(reserveTab).not.toHaveBeenCalled()
})

test('connects through the system’s browser on the desktop', async () => {
  const open = vi.spyOn(window, 'open')
  const desktop = {
    connectorReturn: vi.fn(async () => 'http://127.0.0.1:1/return'),
    openExternal: vi.fn(async () => {}),
  }
  const { openExternal, reserveTab } = createExternalLinks(desktop)
  const api = vi.fn(async () => ({ url: 'https://example.com' }))
  await createConnections({ api: () => api as never, desktop, reserveTab }).connectApp('gmail', {
    bot_id: 'b1',
  })
  expect(desktop.connectorReturn).toHaveBeenCalledWith('gmail', 'b1', undefined)
  const body = { bot_id: 'b1', callback_url: 'http://127.0.0.1:1/return' }
  expect(api).toHaveBeenCalledWith('/plugins/gmail/connect', 'POST', body, limit)
  await openExternal('https://example.com')
  expect(desktop.openExternal).toHaveBeenCalledWith('https://example.com')
  expect(open).not.toHaveBeenCalled()
})
