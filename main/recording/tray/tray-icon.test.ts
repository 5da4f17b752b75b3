import { fileURLToPath } from 'node:url'
import { expect, onTestFinished, test } from 'vitest'
import * as electron from '#local/desktop/electron.ts'
import { trays } from '#local/desktop/tray.ts'
import { createPlayedClock } from '../../played-clock.test-support.ts'
import type { Program } from '../../program.ts'
import { createTrayIcon } from './tray-icon.ts'

function showIcon(platform: NodeJS.Platform = 'darwin') {
  const clock = createPlayedClock()
  // Handed out by reference, so a test can switch reduced motion on while the dot is blinking.
  const settings = { prefersReducedMotion: false }
  const file = (path: string) => fileURLToPath(new URL(`../../${path}`, import.meta.url))
  const systemPreferences = { getAnimationSettings: () => settings }
  const program = { electron: { ...electron, systemPreferences }, platform, file } as unknown as Program
  const icon = createTrayIcon(program, clock)
  onTestFinished(icon.destroy)
  const [tray] = trays
  const show = (phase: Parameters<typeof icon.show>[0]['phase'], label = 'R&D') =>
    icon.show({ phase, title: 'Standup', tooltip: '', menu: [{ label }] })
  /** The pictures that are seen over the next seconds. */
  const watch = (seconds: number) =>
    Array.from({ length: seconds }, () => {
      // Read before the clock moves: the first picture is the one right after `show`, and each
      // later one follows a further second.
      const image = tray?.image
      clock.pass(1_000)
      return image
    })
  return { clock, settings, tray, show, watch }
}

test('the dot blinks only while something is recorded, and stands still for those who want it so', () => {
  const { settings, show, watch } = showIcon()
  show('idle')
  const [idle, stillIdle] = watch(2)
  expect(stillIdle).toBe(idle)

  show('recording')
  // Starts with the dot, loses it after one second and has it back after two.
  const [dot, without, again] = watch(3)
  expect([dot === idle, without === dot, again === dot]).toEqual([false, false, true])
  show('paused')
  expect(new Set(watch(3))).toEqual(new Set([dot]))

  show('recording')
  // One second in, the dot is hidden. With reduced motion the next tick brings it back and ends
  // the blinking, so it can't stay stuck in the hidden half.
  watch(1)
  settings.prefersReducedMotion = true
  watch(1)
  expect(new Set(watch(3))).toEqual(new Set([dot]))
  show('idle')
  expect(watch(1)).toEqual([idle])
})

test('on Windows either button opens the menu', () => {
  const { show, tray } = showIcon('win32')
  show('idle')
  tray?.emit('click')
  expect(tray?.openMenu).toBe(tray?.menu)
})

test('a menu is replaced only when it says something new, and shows "&" as it is', () => {
  const { show, tray } = showIcon()
  show('idle')
  const { menu } = tray ?? {}
  expect(menu?.items[0]?.label).toBe('R&&D')
  show('recording')
  // The phase changed but the entries didn't, so the very same menu object must stay: replacing it
  // would close an open one.
  expect(tray?.menu).toBe(menu)
  show('recording', 'Stop')
  expect(tray?.menu).not.toBe(menu)
  expect([tray?.title, tray?.toolTip]).toEqual(['Standup', 'Tandelo — Recording'])
})
