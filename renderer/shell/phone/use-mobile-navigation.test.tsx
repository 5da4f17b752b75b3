/*
 * Follows the hook's state through changes of width and destination. The drawer has to close at
 * either, and must not open again when the user comes back to where it was open.
 */
import { beforeEach, expect, test } from 'vitest'
import { page } from 'vitest/browser'
import { mount } from '#renderer/mount.test-support.ts'
import { useMobileNavigation } from './use-mobile-navigation.ts'

beforeEach(() => page.viewport(1280, 840))

/**
 * Handed out by `Shell` at each render, so the test reads the latest state and can call `setOpen`.
 */
let navigation: ReturnType<typeof useMobileNavigation> | undefined

function Shell({ destination }: { destination: string }) {
  navigation = useMobileNavigation(destination)
  return null
}

test('the phone’s drawer closes behind the user and at a change of layout', async () => {
  const state = () => [navigation?.mobile, navigation?.open]
  const { render } = mount(<Shell destination="bots" />)
  expect(state()).toEqual([false, false])
  // 760 pixels is still a phone and 761, further down, no longer is.
  await page.viewport(760, 840)
  await expect.poll(state).toEqual([true, false])
  navigation?.setOpen(true)
  await expect.poll(state).toEqual([true, true])
  render(<Shell destination="meetings" />)
  // Read without a poll, unlike after a change of width: the hook closes the drawer while it
  // renders the new destination.
  expect(state()).toEqual([true, false])
  render(<Shell destination="bots" />)
  expect(state()).toEqual([true, false])
  navigation?.setOpen(true)
  await page.viewport(761, 840)
  await expect.poll(state).toEqual([false, false])
})
