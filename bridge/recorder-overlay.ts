import { contextBridge, ipcRenderer } from 'electron'
import { type RecorderBridge, recorderCalls, recorderEvents, recorderSends } from './contract.ts'
import { createCall, createSubscription } from './messages.ts'

const entries = <Value>(names: Record<string, string>, create: (channel: string) => Value) =>
  Object.entries(names).map(([member, channel]) => [member, create(channel)])

const bridge = Object.fromEntries([
  ...entries(recorderCalls, (channel) => createCall(ipcRenderer, channel)),
  ...entries(
    recorderSends,
    (channel) =>
      (...args: unknown[]) =>
        ipcRenderer.send(channel, ...args),
  ),
  ...entries(recorderEvents, (channel) => createSubscription(ipcRenderer, channel)),
]) as RecorderBridge
contextBridge.exposeInMainWorld('recorder', bridge)
