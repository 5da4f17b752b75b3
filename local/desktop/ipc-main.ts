import { EventEmitter } from 'node:events'
import type { MembersOf } from './stand-in.ts'

type Handler = (event: Electron.IpcMainInvokeEvent, ...args: unknown[]) => unknown

/** Serves the pages' requests: one for the whole app, and one of its own for each page. */
export class IpcMain extends EventEmitter implements MembersOf<Electron.IpcMain> {
  readonly handlers = new Map<string, Handler>()

  handle(channel: string, handler: Handler) {
    if (this.handlers.has(channel)) {
      throw new Error(`Attempted to register a second handler for '${channel}'`)
    }
    this.handlers.set(channel, handler)
  }

  removeHandler(channel: string) {
    this.handlers.delete(channel)
  }
}

export const ipcMain = new IpcMain()
