import { spawn } from 'node:child_process'
import { createPlayedPermissions } from '../capture/played-permissions.ts'
import { options } from './options.ts'
import type { MembersOf } from './stand-in.ts'

/** What the app had opened outside itself: addresses and files. */
export const openedLinks: string[] = []

function open(target: string) {
  openedLinks.push(target)
  if (createPlayedPermissions().visitSettings(target) || options.driven) return
  if (options.headless) {
    console.log(`Open in a browser: ${target}`)
    return
  }
  const [program, ...args] =
    process.platform === 'darwin'
      ? ['open']
      : process.platform === 'win32'
        ? ['rundll32', 'url.dll,FileProtocolHandler']
        : ['xdg-open']
  spawn(program as string, [...args, target], { stdio: 'ignore', detached: true })
    .once('error', () => console.log(`Open in a browser: ${target}`))
    .unref()
}

export const shell = {
  async openExternal(url: string) {
    open(url)
  },
  async openPath(path: string) {
    open(path)
    return ''
  },
  showItemInFolder: open,
} satisfies MembersOf<Electron.Shell>
