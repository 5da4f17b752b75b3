import { contextBridge, ipcRenderer } from 'electron'
import { type CaptureBridge, captureCalls, captureSends } from './contract.ts'
import { createCall } from './messages.ts'

const channel = process.argv.find((argument) => argument.startsWith('--capture-channel='))?.slice(18)
if (!channel?.startsWith('windows-capture-')) throw new Error('Missing recording channel')

const bridge: CaptureBridge = {
  result: (...args) => ipcRenderer.send(channel + captureSends.result, ...args),
  event: (...args) => ipcRenderer.send(channel + captureSends.event, ...args),
  chunk: createCall(ipcRenderer, channel + captureCalls.chunk) as CaptureBridge['chunk'],
}
contextBridge.exposeInMainWorld('capture', bridge)
