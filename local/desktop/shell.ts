import { openOutside } from '#scripts/open-outside.ts'
import { createPlayedPermissions } from '../capture/played-permissions.ts'
import { options } from './options.ts'
import type { MembersOf } from './stand-in.ts'

/** What the app had opened outside itself: addresses and files. */
export const openedLinks: string[] = []

function open(target: string) {
  openedLinks.push(target)
  if (createPlayedPermissions().visitSettings(target) || options.driven) return
  const tell = () => console.log(`Open in a browser: ${target}`)
  if (options.headless) tell()
  else openOutside(target, tell)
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
