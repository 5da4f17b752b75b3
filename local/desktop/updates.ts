/** What Electron offers to `electron-updater`: requests, and the Mac's own installer of updates. */
import { EventEmitter } from 'node:events'
import http from 'node:http'
import https from 'node:https'
import { app } from './app.ts'
import { windows } from './windows.ts'

const requests = new Set<http.ClientRequest>()

export const net = {
  request(options: http.RequestOptions) {
    const request = (options.protocol === 'https:' ? https : http).request(options)
    requests.add(request)
    request.once('close', () => requests.delete(request))
    // Electron's requests tell of no socket, on which others would set a time limit.
    const { on } = request
    request.on = (...given: Parameters<typeof on>) =>
      given[0] === 'socket' ? request : on.apply(request, given)
    return request
  },
}

export function closeAllConnections() {
  for (const request of requests) request.destroy(new Error('net::ERR_ABORTED'))
}

class AutoUpdater extends EventEmitter {
  #feed: { url: string; headers?: Record<string, string> } = { url: '' }

  setFeedURL(feed: { url: string; headers?: Record<string, string> }) {
    this.#feed = feed
  }

  /** Takes the package from the feed, as the Mac does, and leaves it at that. */
  async checkForUpdates() {
    try {
      const { url } = await (await fetch(this.#feed.url, { headers: this.#feed.headers })).json()
      await (await fetch(url)).arrayBuffer()
      this.emit('update-downloaded')
    } catch (error) {
      this.emit('error', error)
    }
  }

  /** Closes the windows first, and quits only when all of them have gone. */
  quitAndInstall() {
    this.emit('before-quit-for-update')
    for (const window of windows.all()) window.close()
    if (windows.all().length === 0) app.quit()
  }
}
export const autoUpdater = new AutoUpdater()
