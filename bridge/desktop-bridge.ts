import { type DesktopBridge, desktopCalls, desktopEvents } from './contract.ts'
import { createCall, createSubscription, type MessageTransport } from './messages.ts'

export function createDesktopBridge(transport: MessageTransport, platform: string) {
  const members = (names: Record<string, string>, create: typeof createCall | typeof createSubscription) =>
    Object.entries(names).map(([member, channel]) => [member, create(transport, channel)])
  return {
    platform,
    ...Object.fromEntries([
      ...members(desktopCalls, createCall),
      ...members(desktopEvents, createSubscription),
    ]),
  } as DesktopBridge
}
