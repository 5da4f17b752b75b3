import { EventEmitter } from 'node:events'
import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { onTestFinished, vi } from 'vitest'
import { nativeImage } from '#local/desktop/native-image.ts'
import { Notification, notifications } from '#local/desktop/notification.ts'
import type { Program } from '../program.ts'
import { createStateFile } from '../state-file.ts'
import { createNotificationPreference } from './notification-preference.ts'

/** What the app's notices work with: a window that is in front or not, a page that calls, and the screen. */
export function pretendProgram({ platform = 'win32' as NodeJS.Platform } = {}) {
  const folder = mkdtempSync(join(tmpdir(), 'notices-'))
  onTestFinished(() => {
    notifications.clear()
    rmSync(folder, { recursive: true })
  })
  const handlers = new Map<string, (...args: unknown[]) => unknown>()
  const window = { isInFront: false, exists: true }
  const push = vi.fn()
  const show = vi.fn()
  const follow = vi.fn()
  const program = {
    electron: {
      app: Object.assign(new EventEmitter(), { isPackaged: false, getPath: () => folder }),
      Notification,
      nativeImage,
    },
    platform,
    file: (path: string) => join(folder, path),
    mainWindow: { isInFront: () => window.isInFront, window: () => (window.exists ? {} : undefined), show },
    messages: { answer: handlers.set.bind(handlers), push },
    outsideLinks: { follow },
    notificationPreference: createNotificationPreference(
      createStateFile(join(folder, 'notification-preferences.json')),
    ),
  } as unknown as Program

  return {
    program,
    folder,
    window,
    push,
    show,
    follow,
    /** The page calls the main process. */
    call: async (channel: string, ...args: unknown[]) => handlers.get(channel)?.(...args),
    /** The notices on the screen. */
    shown: () => [...notifications].map(({ title, body }) => `${title}: ${body}`),
    /** The user clicks the oldest notice, or one of its buttons. */
    choose: (button?: number) => [...notifications][0]?.choose(button),
  }
}
