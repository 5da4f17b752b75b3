/*
 * Starts the login-item registration against a real temporary folder and a double of the app. The
 * marker file that it leaves there carries the state from one start to the next, so calling start
 * twice plays two launches of one installation.
 */
import { existsSync, mkdtempSync, rmSync, statSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { registerLoginItemOnce } from './login-item.ts'

let folder: string
const setLoginItemSettings = vi.fn()
const warn = vi.fn()
const start = ({ isPackaged = true, platform = 'win32' as NodeJS.Platform, userData = folder } = {}) =>
  registerLoginItemOnce({ isPackaged, getPath: () => userData, setLoginItemSettings }, platform, warn)

beforeEach(() => {
  folder = mkdtempSync(join(tmpdir(), 'login-item-'))
  setLoginItemSettings.mockReset()
  warn.mockReset()
})
afterEach(() => rmSync(folder, { recursive: true }))

test('is registered at the first start of an installed app only', () => {
  start({ isPackaged: false })
  start({ platform: 'linux' })
  expect(setLoginItemSettings).not.toHaveBeenCalled()
  start()
  start()
  expect(setLoginItemSettings.mock.calls).toEqual([[{ openAtLogin: true }]])
  // The mask drops the file type bits and leaves the permissions.
  expect(statSync(join(folder, 'login-item-initialized')).mode & 0o777).toBe(0o600)
})

test('a failure only warns, and the next start tries again', () => {
  // The marker can't be created in a folder that doesn't exist, and without a marker nothing is
  // registered.
  start({ userData: join(folder, 'missing') })
  expect(warn.mock.lastCall?.[0]).toBe('Could not persist login-item initialization')
  expect(setLoginItemSettings).not.toHaveBeenCalled()

  // Throws once; the later start succeeds.
  setLoginItemSettings.mockImplementationOnce(() => {
    throw new Error('Not allowed')
  })
  start()
  expect(warn.mock.lastCall?.[0]).toBe('Could not register Tandelo to launch at login')
  // The marker is removed again, or the next start would take the registration for done.
  expect(existsSync(join(folder, 'login-item-initialized'))).toBe(false)
  start()
  expect(setLoginItemSettings).toHaveBeenCalledTimes(2)
})
