import type { IpcRenderer } from 'electron'
import type { CallOutcome, Unsubscribe } from './contract.ts'

export type MessageTransport = Pick<IpcRenderer, 'invoke' | 'on' | 'off'>

/** Calls the main process. A failure carries the main process's own words. */
export function createCall(transport: MessageTransport, channel: string) {
  return async (...args: unknown[]) => {
    const outcome: CallOutcome = await transport.invoke(channel, ...args)
    if ('error' in outcome) throw new Error(outcome.error)
    return outcome.value
  }
}

/** Hands on what the main process pushes, without the runtime's event: it leads to the whole transport. */
export function createSubscription(transport: MessageTransport, channel: string) {
  return (callback: (...args: unknown[]) => void): Unsubscribe => {
    const listener = (_event: unknown, ...args: unknown[]) => callback(...args)
    transport.on(channel, listener)
    return () => {
      transport.off(channel, listener)
    }
  }
}

/** The same for what is pushed only once: until the page first listens, it waits. */
export function createPatientSubscription(transport: MessageTransport, channel: string) {
  const subscribe = createSubscription(transport, channel)
  const early: unknown[][] = []
  const stopWaiting = subscribe((...args) => early.push(args))
  return (callback: (...args: unknown[]) => void): Unsubscribe => {
    stopWaiting()
    for (const args of early.splice(0)) callback(...args)
    return subscribe(callback)
  }
}
