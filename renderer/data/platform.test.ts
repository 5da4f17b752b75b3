/*
 * Checks how the platform is told from the app's bridge and the browser's agent, and when the
 * phone layout begins. The first part passes both in as plain values; the second resizes the real
 * page and waits for the subscription.
 */
import { describe, expect, test } from 'vitest'
import { page } from 'vitest/browser'
import { detectPlatform, isPhoneLayout, subscribePhoneLayout } from './platform.ts'

const agents = {
  mac: 'Mozilla/5.0 (Macintosh; Intel Mac OS X 10_15_7) Safari/605.1.15',
  windows: 'Mozilla/5.0 (Windows NT 10.0; Win64; x64) Chrome/140.0',
  linux: 'Mozilla/5.0 (X11; Linux x86_64) Chrome/140.0',
  iPhone: 'Mozilla/5.0 (iPhone; CPU iPhone OS 18_0 like Mac OS X) Mobile/15E148',
  android: 'Mozilla/5.0 (Linux; Android 15; Pixel 9) Chrome/140.0 Mobile Safari/537.36',
}

describe('platform', () => {
  // Columns: bridge, agent, system, modifier, phone browser. An iPhone counts as a Mac because its
  // agent says "like Mac OS X". An empty bridge leaves the system to the agent, yet still rules
  // out a phone's browser.
  test.each([
    ['browser on a Mac', undefined, agents.mac, 'mac', '⌘', false],
    ['browser on Windows', undefined, agents.windows, 'windows', 'Ctrl+', false],
    ['browser elsewhere', undefined, agents.linux, 'other', 'Ctrl+', false],
    ['iPhone', undefined, agents.iPhone, 'mac', '⌘', true],
    ['Android phone', undefined, agents.android, 'other', 'Ctrl+', true],
    ['app that says darwin', { platform: 'darwin' }, agents.windows, 'mac', '⌘', false],
    ['app on another system', { platform: 'linux' }, agents.windows, 'other', 'Ctrl+', false],
    ['app that says nothing', {}, agents.windows, 'windows', 'Ctrl+', false],
    ['app with a phone’s agent', {}, agents.android, 'other', 'Ctrl+', false],
  ])('%s', (_, bridge, agent, system, shortcutModifier, isMobileBrowser) => {
    expect(detectPlatform(bridge, agent)).toEqual({
      isMac: system === 'mac',
      isWindows: system === 'windows',
      shortcutModifier,
      isMobileBrowser,
    })
  })

  test('the phone layout starts at 760 pixels and tells when it does', async () => {
    await page.viewport(761, 700)
    expect(isPhoneLayout()).toBe(false)
    // Subscribed before the resize, or the change could pass unheard and the test would hang.
    const changed = new Promise<void>((resolve) => subscribePhoneLayout(resolve))
    await page.viewport(760, 700)
    await changed
    expect(isPhoneLayout()).toBe(true)
  })
})
