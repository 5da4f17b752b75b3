import { readFileSync } from 'node:fs'
import { createBridgeRuntime, guardMedia, guardNewWindows } from './bridge-runtime.ts'
import { packValue, unpackValue } from './clone.ts'

/** Names under which page and stand-in find each other. */
export const requestName = '__desktopRequest'
export const receiveName = '__desktopReceive'

/** The script that gives each new document of a window its bridge. */
export function createBridgeScript({ preload, additionalArguments = [] }: Electron.WebPreferences) {
  const bridge = preload ? readFileSync(preload, 'utf8') : ''
  const process = {
    platform: globalThis.process.platform,
    arch: globalThis.process.arch,
    argv: ['electron', ...additionalArguments],
    env: {},
    versions: globalThis.process.versions,
    type: 'renderer',
    sandboxed: true,
    contextIsolated: true,
  }
  // Frames inside the page get no bridge, and the first, empty page of a window is nobody's.
  return `if (window === window.top && location.href !== 'about:blank') {
    const pack = ${packValue}, unpack = ${unpackValue}
    const request = window.${requestName}
    const runtime = (${createBridgeRuntime})({ pack, unpack, request })
    Object.defineProperty(window, '${receiveName}', { value: runtime.receive })
    ;(${guardNewWindows})((details) => void request(pack({ kind: 'open', ...details })))
    ;(${guardMedia})(async (details) => unpack(await request(pack({ kind: 'media', ...details }))).result)
    const require = (name) => {
      if (name === 'electron') return runtime.electron
      throw new Error('module not found: ' + name)
    }
    const module = { exports: {} }
    ;(function (require, module, exports, process) {
${bridge}
    })(require, module, module.exports, ${JSON.stringify(process)})
  }`
}
