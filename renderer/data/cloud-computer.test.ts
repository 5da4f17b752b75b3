import { expect, test, vi } from 'vitest'
import { createCloudComputer } from './cloud-computer.ts'

const viewer = { url: 'https://files.example/computer/open', generation: 7 }

test('opens the viewer in the window on the desktop and in a tab on the web', async () => {
  const api = vi.fn(async () => viewer)
  const openExternal = vi.fn(async () => {})
  const desktop = { openBrowser: vi.fn(async () => {}) }
  const onWeb = createCloudComputer({ api: () => api as never, desktop: undefined, openExternal })
  const onDesktop = createCloudComputer({ api: () => api as never, desktop, openExternal })

  expect(await onWeb.openBrowser('b/1', undefined, true)).toBe(7)
  expect(api).toHaveBeenLastCalledWith('/computer/viewer?bot_id=b%2F1&observe=true&activate=false', 'POST')
  expect(openExternal).toHaveBeenCalledExactlyOnceWith(viewer.url)
  expect(await onDesktop.openBrowser('b/1', undefined, false, false, true)).toBe(7)
  expect(api).toHaveBeenLastCalledWith('/bots/b%2F1/computer/connect?observe=true&viewer=url', 'POST')
  expect(desktop.openBrowser).toHaveBeenCalledExactlyOnceWith(viewer.url)

  expect(await onDesktop.openBrowser('b1', () => false)).toBeUndefined()
  expect(desktop.openBrowser).toHaveBeenCalledOnce()
})

test('disconnects only once the desktop’s view is closed', async () => {
  const api = vi.fn(async () => ({}))
  const closeBrowser = vi.fn(async () => {})
  const computer = createCloudComputer({
    api: () => api as never,
    desktop: { closeBrowser },
    openExternal: vi.fn(),
  })
  closeBrowser.mockRejectedValueOnce(new Error('Stuck'))
  await expect(computer.closeBrowser('b 1')).rejects.toThrow('Stuck')
  expect(api).not.toHaveBeenCalled()
  await computer.closeBrowser('b 1')
  await computer.closeBrowser()
  expect(api.mock.calls).toEqual([
    ['/computer/disconnect?bot_id=b%201', 'POST'],
    ['/computer/disconnect', 'POST'],
  ])
})
