import { expect, test, vi } from 'vitest'
import { createCloudComputer } from './cloud-computer.ts'

const viewer = { url: 'https://files.example/computer/open', generation: 'seventh' }

const limit = { timeoutMs: expect.any(Number) }
const control = () => ({ releaseAnywhere: vi.fn(async () => {}), releaseAll: vi.fn(async () => {}) })

test('opens the viewer in the window on the desktop and in a tab on the web', async () => {
  const api = vi.fn(async () => viewer)
  const openExternal = vi.fn(async () => {})
  const desktop = { openBrowser: vi.fn(async () => {}) }
  const onWeb = createCloudComputer({ api: () => api as never, control, desktop: undefined, openExternal })
  const onDesktop = createCloudComputer({ api: () => api as never, control, desktop, openExternal })

  expect(await onWeb.openBrowser('b/1', undefined, true)).toBe('seventh')
  const viewing = '/computer/viewer?bot_id=b%2F1&observe=true&activate=false'
  expect(api).toHaveBeenLastCalledWith(viewing, 'POST', undefined, limit)
  expect(openExternal).toHaveBeenCalledExactlyOnceWith(viewer.url)
  expect(await onDesktop.openBrowser('b/1', undefined, false, false, true)).toBe('seventh')
  const connecting = '/bots/b%2F1/computer/connect?observe=true&viewer=url'
  expect(api).toHaveBeenLastCalledWith(connecting, 'POST', undefined, limit)
  expect(desktop.openBrowser).toHaveBeenCalledExactlyOnceWith(viewer.url)

  expect(await onDesktop.openBrowser('b1', () => false)).toBeUndefined()
  expect(desktop.openBrowser).toHaveBeenCalledOnce()
})

test('the view leaves the window, closes, and then control is given back', async () => {
  const closeBrowser = vi.fn(async () => {})
  const released = control()
  const computer = createCloudComputer({
    api: vi.fn(),
    control: () => released,
    desktop: { closeBrowser },
    openExternal: vi.fn(),
  })
  const dismissed = vi.fn()
  const stop = computer.onBrowserDismissed(dismissed)
  closeBrowser.mockRejectedValueOnce(new Error('Stuck'))
  await expect(computer.closeBrowser('milo')).rejects.toThrow('Stuck')
  expect(released.releaseAnywhere).not.toHaveBeenCalled()

  await computer.closeBrowser('milo')
  expect(released.releaseAnywhere).toHaveBeenCalledExactlyOnceWith('milo')
  expect(dismissed).toHaveBeenCalledTimes(2)
  stop()
  await computer.closeBrowser()
  expect(released.releaseAll).toHaveBeenCalledOnce()
  expect(dismissed).toHaveBeenCalledTimes(2)
})
