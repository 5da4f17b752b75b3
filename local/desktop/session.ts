import type { PageRequest } from './bridge-runtime.ts'
import { asElectron, type MembersOf } from './stand-in.ts'
import { closeAllConnections } from './updates.ts'

type MediaRequest = PageRequest & { kind: 'media' }
type Contents = Electron.WebContents

/** What the app decides about the pages of one partition. Their storage is not kept apart here. */
export class Session implements MembersOf<Electron.Session> {
  #mayHave: Parameters<Electron.Session['setPermissionCheckHandler']>[0] = null
  #mayGet: Parameters<Electron.Session['setPermissionRequestHandler']>[0] = null
  #display: Parameters<Electron.Session['setDisplayMediaRequestHandler']>[0] = null

  setPermissionCheckHandler(handler: Parameters<Electron.Session['setPermissionCheckHandler']>[0]) {
    this.#mayHave = handler
  }

  setPermissionRequestHandler(handler: Parameters<Electron.Session['setPermissionRequestHandler']>[0]) {
    this.#mayGet = handler
  }

  setDisplayMediaRequestHandler(handler: Parameters<Electron.Session['setDisplayMediaRequestHandler']>[0]) {
    this.#display = handler
  }

  async closeAllConnections() {
    closeAllConnections()
  }

  /** Which tracks the page gets; undefined refuses. */
  async grant(
    contents: Contents,
    frame: Electron.WebFrameMain,
    { isDisplay, video, audio, userGesture }: MediaRequest,
  ) {
    if (isDisplay) {
      const handler = this.#display
      // Without a handler Electron refuses.
      if (!handler) return undefined
      const streams = await new Promise<Electron.Streams | null>((resolve) =>
        handler(
          { frame, securityOrigin: frame.origin, videoRequested: video, audioRequested: audio, userGesture },
          resolve,
        ),
      )
      return streams?.video ? { video: true, audio: !!streams.audio } : undefined
    }
    const details = { isMainFrame: frame === contents.mainFrame, requestingUrl: frame.url }
    if (this.#mayHave && !this.#mayHave(contents, 'media', frame.origin, details as never)) return undefined
    const ask = this.#mayGet
    const allowed = ask
      ? await new Promise<boolean>((resolve) => ask(contents, 'media', resolve, details as never))
      : true
    return allowed ? { video, audio } : undefined
  }
}

const sessions = new Map<string, Session>()
export const session = {
  fromPartition(partition: string) {
    const known = sessions.get(partition) ?? new Session()
    sessions.set(partition, known)
    return asElectron<Electron.Session>(known)
  },
}
