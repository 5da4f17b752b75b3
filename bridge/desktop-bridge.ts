import { desktopCalls, desktopEvents, type ServedDesktopBridge, servedMembers } from './contract.ts'
import { createCall, createSubscription, type MessageTransport } from './messages.ts'

export function createDesktopBridge(transport: MessageTransport, platform: string) {
  const members = servedMembers.map((member) => [
    member,
    member in desktopEvents
      ? createSubscription(transport, desktopEvents[member as keyof typeof desktopEvents])
      : createCall(transport, desktopCalls[member as keyof typeof desktopCalls]),
  ])
  return { platform, ...Object.fromEntries(members) } as ServedDesktopBridge
}
