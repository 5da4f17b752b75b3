import type { packValue, unpackValue } from './clone.ts'

/** What a page asks of its window. */
export type PageRequest =
  | { kind: 'invoke' | 'send'; channel: string; args: unknown[] }
  | { kind: 'media'; isDisplay: boolean; video: boolean; audio: boolean; userGesture: boolean }
  | { kind: 'open'; url: string; frameName: string; features: string; disposition: Disposition }

type Disposition = Electron.HandlerDetails['disposition']
type Listener = (event: object, ...args: unknown[]) => void

/**
 * The `electron` module of a bridge script, made inside the page before its own scripts run.
 * It runs there as source text: it may use nothing from outside itself.
 */
export function createBridgeRuntime({
  pack,
  unpack,
  request,
}: {
  pack: typeof packValue
  unpack: typeof unpackValue
  request: (message: string) => Promise<string | undefined>
}) {
  const listeners = new Map<string, Listener[]>()
  const listenersOf = (channel: string) => listeners.get(channel) ?? []

  /** Copies a value as it passes from one isolated script context to the other. */
  const cross = (value: unknown, frozen: boolean, copies = new Map<object, unknown>()): unknown => {
    const keep = <Copy>(copy: Copy) => {
      copies.set(value as object, copy)
      return copy
    }
    if (typeof value === 'symbol') throw new TypeError('A symbol can’t cross the bridge.')
    if ((typeof value !== 'object' && typeof value !== 'function') || value === null) return value
    if (copies.has(value)) return copies.get(value)
    if (typeof value === 'function') {
      return keep((...args: unknown[]) => {
        try {
          return cross(value(...args.map((argument) => cross(argument, false))), false)
        } catch (error) {
          throw cross(error, false)
        }
      })
    }
    if (value instanceof Promise) {
      return keep(
        value.then(
          (result) => cross(result, false),
          (error) => Promise.reject(cross(error, false)),
        ),
      )
    }
    if (value instanceof Error) {
      const copy = keep(new Error(value.message))
      copy.stack = value.stack
      return copy
    }
    if (value instanceof Node || value instanceof Blob) return value
    if (Array.isArray(value)) {
      const copy = keep<unknown[]>([])
      for (const item of value) copy.push(cross(item, frozen, copies))
      return frozen ? Object.freeze(copy) : copy
    }
    if (Object.prototype.toString.call(value) !== '[object Object]') return keep(structuredClone(value))
    const copy = keep<Record<string, unknown>>({})
    for (const [key, item] of Object.entries(value)) copy[key] = cross(item, frozen, copies)
    return frozen ? Object.freeze(copy) : copy
  }

  const contextBridge = {
    exposeInMainWorld(key: string, api: unknown) {
      if (key in window) {
        throw new Error('Cannot bind an API on top of an existing property on the window object')
      }
      Object.defineProperty(window, key, { value: cross(api, true), enumerable: true })
    },
  } satisfies Partial<Electron.ContextBridge>

  const ipcRenderer = {
    async invoke(channel: string, ...args: unknown[]) {
      const answer = await request(pack({ kind: 'invoke', channel, args } satisfies PageRequest))
      const { error, result } = unpack(answer ?? '') as { error?: string; result?: unknown }
      if (error !== undefined) throw new Error(`Error invoking remote method '${channel}': ${error}`)
      return result
    },
    send(channel: string, ...args: unknown[]) {
      void request(pack({ kind: 'send', channel, args } satisfies PageRequest))
    },
    on(channel: string, listener: Listener) {
      listeners.set(channel, [...listenersOf(channel), listener])
      return ipcRenderer
    },
    off(channel: string, listener: Listener) {
      const place = listenersOf(channel).indexOf(listener)
      listeners.set(channel, listenersOf(channel).toSpliced(place, place < 0 ? 0 : 1))
      return ipcRenderer
    },
  }

  return {
    electron: { contextBridge, ipcRenderer },
    receive(message: string) {
      const { channel, args } = unpack(message) as { channel: string; args: unknown[] }
      for (const listener of listenersOf(channel)) listener({ sender: ipcRenderer, ports: [] }, ...args)
    },
  }
}

/** Hands the page's new windows to the main process, which alone decides about them. Runs in the page too. */
export function guardNewWindows(open: (request: Omit<PageRequest & { kind: 'open' }, 'kind'>) => void) {
  const absolute = (url: string) =>
    URL.canParse(url, document.baseURI) ? new URL(url, document.baseURI).href : url

  window.open = (url, frameName = '', features = '') => {
    open({ url: url ? absolute(String(url)) : 'about:blank', frameName, features, disposition: 'new-window' })
    return null
  }
  const follow = (event: MouseEvent) => {
    const [link] = event.composedPath().filter((target) => target instanceof HTMLAnchorElement)
    if (!link?.href || event.defaultPrevented || event.button === 2) return
    const aside = event.button === 1 || event.ctrlKey || event.metaKey
    if (!aside && !event.shiftKey && !(link.target && !/^_(self|parent|top)$/i.test(link.target))) return
    event.preventDefault()
    const disposition = aside ? 'background-tab' : event.shiftKey ? 'new-window' : 'foreground-tab'
    open({ url: link.href, frameName: link.target, features: '', disposition })
  }
  // Last in line, so that the page's own handlers can still prevent it.
  window.addEventListener('click', follow)
  window.addEventListener('auxclick', follow)
}

/** Asks the app before the page gets a microphone or a screen, and finds a picture for a chosen source. */
export function guardMedia(
  ask: (
    request: Omit<PageRequest & { kind: 'media' }, 'kind'>,
  ) => Promise<{ video: boolean; audio: boolean } | undefined>,
) {
  const devices = navigator.mediaDevices
  if (!devices) return
  const { getUserMedia, getDisplayMedia } = devices
  const open = async (constraints: MediaStreamConstraints = {}, isDisplay: boolean) => {
    const userGesture = navigator.userActivation.isActive
    const granted = await ask({
      isDisplay,
      video: !!constraints.video,
      audio: !!constraints.audio,
      userGesture,
    })
    if (!granted) throw new DOMException('Permission denied', 'NotAllowedError')
    if (isDisplay)
      return getDisplayMedia.call(devices, { ...constraints, audio: granted.audio && constraints.audio })
    // A browser has no sources of this kind; its camera's test picture takes their place.
    const isSource = 'mandatory' in Object(constraints.video)
    return getUserMedia.call(devices, isSource ? { ...constraints, video: true } : constraints)
  }
  devices.getUserMedia = (constraints) => open(constraints, false)
  devices.getDisplayMedia = (constraints) => open(constraints as MediaStreamConstraints, true)
}
