/*
 * Builds the tray's menu from a pretended recording and looks at its labels and at what a click
 * sets off. The menu is made anew for each look, so changes to state, controller or update show at
 * once. Tests that keep an older menu check that its entries act on the present state, not on the
 * one they were made in.
 */
import type { MenuItemConstructorOptions } from 'electron'
import { expect, test, vi } from 'vitest'
import { nativeImage } from '#local/desktop/native-image.ts'
import type { Program } from '../../program.ts'
import { pretendRecording } from '../pretended-recording.test-support.ts'
import { trayMenu } from './tray-menu.ts'

async function openMenu() {
  const recording = await pretendRecording()
  const open = vi.fn(async (_address: string) => {})
  const program = {
    electron: { nativeImage, app: { quit: vi.fn() } },
    platform: 'win32',
    file: (path: string) => path,
    mainWindow: { show: vi.fn() },
    outsideLinks: { open },
  } as unknown as Program
  // Shared and changed in place by the tests; the updater hands out this same object each time.
  const update = {
    label: 'Check for Updates…',
    enabled: true,
    checking: false,
    installing: false,
    ready: false,
  }
  const actions = {
    run: vi.fn(async () => {}),
    start: vi.fn(async () => {}),
    updater: { state: () => update as never, check: vi.fn(async () => {}), install: vi.fn() },
  }
  const menu = () => trayMenu(program, recording.parts, actions)
  // Looks through the entries and one level of submenus, and clicks the first match. It does so
  // even when the entry is disabled, which the native menu wouldn't allow, so handlers are tested
  // on their own.
  const choose = (label: RegExp, items = menu()): MenuItemConstructorOptions | undefined => {
    const all = items.flatMap((item) => [item, ...(Array.isArray(item.submenu) ? item.submenu : [])])
    const found = all.find((item) => label.test(item.label ?? ''))
    found?.click?.(undefined as never, undefined, undefined as never)
    return found
  }
  const labels = () => menu().map(({ type, label }) => (type === 'separator' ? '—' : label))
  return { ...recording, open, actions, update, menu, choose, labels }
}

test('says what can be done: signed out, idle, recording, saving', async () => {
  const { controller, choose, actions, labels } = await openMenu()
  // The part below the recording's own entries, the same in every signed-in state here.
  const below = ['—', 'Today', 'Loading calendar…', '—', 'Open Tandelo', 'Settings', 'Quit']
  expect(labels()).toEqual(['New Meeting', ...below])
  choose(/^In-person$/)
  expect(actions.start).toHaveBeenCalled()
  await controller.start('Standup')
  const recording = ['Pause', 'Stop and Save Recording', 'Cancel Recording']
  expect(labels()).toEqual(['Recording', ...recording, ...below])
  choose(/^Stop/)
  // The id goes along with the command, so the stop is meant for the recording that the menu
  // showed.
  expect(actions.run).toHaveBeenCalledWith('stop', controller.active?.id)
  // Replaces the getter alone, to reach the saving phase without an upload. A new meeting can be
  // started during it.
  vi.spyOn(controller, 'phase', 'get').mockReturnValue('uploading')
  controller.error = 'x'.repeat(50)
  // The error of 50 characters is cut to 43 and an ellipsis, the menu's limit of 44.
  expect(labels()).toEqual(['Saving recording…', 'New Meeting', '—', `${'x'.repeat(43)}…`, ...below])
  await controller.setSession(null)
  expect(labels()).toEqual(['Sign in to Tandelo', 'Sign in to start recording', '—', 'Quit'])
})

test('today’s events open on the web, or in the app when they have no address', async () => {
  const { choose, clock, menu, navigate, open, state, labels } = await openMenu()
  const start = new Date(clock.now()).toISOString()
  const end = new Date(clock.now() + 60_000).toISOString()
  state.calendarStatus = ''
  state.agenda.items = [
    { id: 'a', title: 'Standup', start, end, allDay: false, meetingUrl: 'https://meet.example.com/a' },
    { id: 'b', title: 'Lunch', start, allDay: false },
  ]
  // Kept on purpose: the second click below goes to this old menu after the address has changed,
  // and must still open the new one.
  const shown = menu()
  choose(/Standup/, shown)
  expect(open).toHaveBeenCalledWith('https://meet.example.com/a')
  // A menu is only set anew when its labels change.
  state.agenda.items = state.agenda.items.map((event) => ({
    ...event,
    ...(event.meetingUrl && { meetingUrl: 'https://meet.example.com/b' }),
  }))
  choose(/Standup/, shown)
  expect(open).toHaveBeenLastCalledWith('https://meet.example.com/b')
  // Lunch has no address: its entry is disabled, yet its handler leads to the meetings page.
  expect(choose(/Lunch/)?.enabled).toBe(false)
  expect(navigate).toHaveBeenCalledWith({ page: 'meetings' })
  open.mockRejectedValueOnce(new Error('No browser'))
  choose(/Standup/)
  // Polled, because the click returns before the failed opening has been dealt with.
  await expect.poll(labels).toContain('Unable to open calendar event')
})

test('updates wait for the recording', async () => {
  const { actions, choose, controller, update } = await openMenu()
  choose(/^Check for Updates/)
  expect(actions.updater.check).toHaveBeenCalledOnce()
  update.ready = true
  // The label is the same as before, but a ready update makes the click install it. The entry is
  // kept for a click during the recording.
  const before = choose(/^Check for Updates/)
  expect(actions.updater.install).toHaveBeenCalledOnce()
  await controller.start('Standup')
  expect(choose(/^Check for Updates/)?.enabled).toBe(false)
  // This entry was enabled when its menu was built. Its handler has to check for a recording
  // again, so the count of installs stays at one.
  before?.click?.(undefined as never, undefined, undefined as never)
  expect(actions.updater.install).toHaveBeenCalledOnce()
})
