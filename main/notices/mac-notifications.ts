import { createHash, randomUUID } from 'node:crypto'
import { createRequire } from 'node:module'
import { join } from 'node:path'
import type { Program } from '../program.ts'

/** A Mac's own notices of messages, with the sender's picture. All that passes is JSON. */
type NativeModule = {
  listen: (callback: (event: string) => void) => void
  /** Throws when the notice can't be shown. */
  send: (message: string) => void
  /** Removes the notices that are shown. */
  clear: () => void
}

type NativeNotificationEvent = { type: 'click' | 'failed' | 'fallback'; id?: string; detail?: string }

type MacMessage = {
  owner: string
  bot: string
  title: string
  body: string
  /** A PNG as a data address. */
  avatar?: string
  color?: string
  theme: 'light' | 'dark'
}

/**
 * Shows messages through the native module, which is made elsewhere. Without it, the caller has Electron's ordinary
 * notices.
 */
export function createMacNotifications(
  { electron: { app, Notification }, platform, file }: Pick<Program, 'electron' | 'platform' | 'file'>,
  load: (path: string) => unknown = createRequire(import.meta.url),
) {
  /** What a click on each notice does, by the notice's id. */
  const callbacks = new Map<string, () => void>()
  let native: NativeModule | undefined
  let isLoadingAttempted = false

  function loadBridge() {
    if (isLoadingAttempted) return native
    isLoadingAttempted = true
    try {
      // Electron's own notices take over the system's events when the first one is made; the module must come later.
      new Notification({ title: '' })
      const name = 'message-notifications.node'
      const loaded = load(
        app.isPackaged ? join(process.resourcesPath, name) : file(`native/bin/${name}`),
      ) as NativeModule
      loaded.listen(hear)
      native = loaded
    } catch (error) {
      const reason = (error instanceof Error && error.message) || 'load failed'
      console.warn('[message-notification] macOS bridge unavailable:', reason)
    }
    return native
  }

  function hear(text: string) {
    const { type, id = '', detail } = JSON.parse(text) as NativeNotificationEvent
    const click = callbacks.get(id)
    switch (type) {
      case 'click':
        callbacks.delete(id)
        return click?.()
      case 'failed':
        callbacks.delete(id)
        return console.warn('[message-notification] Native delivery failed:', detail)
      case 'fallback':
        return console.warn('[message-notification] Communication layout unavailable:', detail)
    }
  }

  return {
    /** False when the notice has to be shown another way. */
    showMacMessageNotification({ owner, bot, ...look }: MacMessage, onClick: () => void) {
      const module = platform === 'darwin' ? loadBridge() : undefined
      if (!module) return false
      const id = `tandelo-message:${randomUUID()}`
      // One sender for the system, as long as the bot is the same user's.
      const identity = createHash('sha256')
        .update(JSON.stringify([owner, bot]))
        .digest('hex')
      callbacks.set(id, onClick)
      try {
        module.send(JSON.stringify({ id, identity, ...look }))
        return true
      } catch {
        callbacks.delete(id)
        return false
      }
    },
    clearMacMessageNotifications() {
      callbacks.clear()
      native?.clear()
    },
  }
}
