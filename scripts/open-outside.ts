import { spawn } from 'node:child_process'

// Known from the start: what stands in for Electron may pass for another system later on.
const [program = '', ...args] = {
  darwin: ['open'],
  win32: ['rundll32', 'url.dll,FileProtocolHandler'],
}[process.platform as string] ?? ['xdg-open']

/** Opens an address or a file as its user's system does. `onFailure` is called where that has no means for it. */
export function openOutside(target: string, onFailure = () => {}) {
  // Without a desktop it would look for a browser that writes into the terminal.
  if (program === 'xdg-open' && !process.env.DISPLAY && !process.env.WAYLAND_DISPLAY) return onFailure()
  spawn(program, [...args, target], { stdio: 'ignore', detached: true })
    .once('error', onFailure)
    .unref()
}
