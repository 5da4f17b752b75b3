import type { StateFile } from '../state-file.ts'

/** Whether the user wants notifications, wherever they would show. They are on until switched off. */
export function createNotificationPreference(file: StateFile) {
  const listeners = new Set<(enabled: boolean) => void>()
  const stored = file.readAtOnce() as { enabled?: unknown } | null | undefined
  let enabled = stored?.enabled !== false

  return {
    notificationsEnabled: () => enabled,
    /** Rejects when it can't be stored; the choice before then stays. */
    async setNotificationsEnabled(value: unknown) {
      if (typeof value !== 'boolean') throw new Error('Invalid notification preference')
      await file.write({ enabled: value })
      enabled = value
      for (const listener of [...listeners]) listener(value)
      return value
    },
    subscribeNotifications(listener: (enabled: boolean) => void) {
      listeners.add(listener)
      return () => {
        listeners.delete(listener)
      }
    },
  }
}

export type NotificationPreference = ReturnType<typeof createNotificationPreference>
