import { type DesktopBridge, desktopCalls, desktopEvents } from './contract.ts'
import {
  createCall,
  createPatientSubscription,
  createSubscription,
  type MessageTransport,
} from './messages.ts'

/** Notices, and where the user wants to go. The main process may say so while the page still starts. */
const saidOnce: ReadonlySet<string> = new Set([
  desktopEvents.onOpenSettings,
  desktopEvents.onConnectorReturn,
  desktopEvents.onNotificationOpen,
  desktopEvents.onAppNotification,
  desktopEvents.onRecordingNavigate,
])

export function createDesktopBridge(transport: MessageTransport, platform: string) {
  const members = (names: Record<string, string>, create: typeof createCall | typeof createSubscription) =>
    Object.entries(names).map(([member, channel]) => [member, create(transport, channel)])
  return {
    platform,
    ...Object.fromEntries([
      ...members(desktopCalls, createCall),
      ...members(desktopEvents, (transport, channel) =>
        (saidOnce.has(channel) ? createPatientSubscription : createSubscription)(transport, channel),
      ),
    ]),
  } as DesktopBridge
}
