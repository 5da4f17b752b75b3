import { mkdirSync } from 'node:fs'
import { homedir, tmpdir } from 'node:os'
import { join } from 'node:path'
import { options } from './options.ts'

type PathName = Parameters<Electron.App['getPath']>[0]

/** The folders an app may use: the user's own, or all of them under the folder that `--home` names. */
export function createAppPaths(getName: () => string) {
  const home = options.home ?? homedir()
  const chosen = new Map<PathName, string>()

  const standard = (name: PathName): string => {
    switch (name) {
      case 'home':
        return home
      case 'appData':
        return options.home ? join(home, 'AppData') : findAppData()
      case 'userData':
        return join(get('appData'), getName())
      case 'sessionData':
        return get('userData')
      case 'logs':
        return join(get('userData'), 'logs')
      case 'crashDumps':
        return join(get('userData'), 'Crashpad')
      case 'temp':
        return tmpdir()
      case 'exe':
        return process.execPath
      case 'desktop':
      case 'documents':
      case 'downloads':
      case 'music':
      case 'pictures':
      case 'videos':
        return join(home, name.charAt(0).toUpperCase() + name.slice(1))
      default:
        throw new Error(`Failed to get '${name}' path`)
    }
  }
  const get = (name: PathName): string => chosen.get(name) ?? standard(name)

  return {
    get(name: PathName) {
      const path = get(name)
      // Electron makes these two when they are asked for, and apps write into them at once.
      if (name === 'userData' || name === 'logs') mkdirSync(path, { recursive: true })
      return path
    },
    set(name: PathName, path: string) {
      chosen.set(name, path)
    },
  }
}

function findAppData() {
  if (process.platform === 'win32') return process.env.APPDATA ?? join(homedir(), 'AppData', 'Roaming')
  if (process.platform === 'darwin') return join(homedir(), 'Library', 'Application Support')
  return process.env.XDG_CONFIG_HOME ?? join(homedir(), '.config')
}
