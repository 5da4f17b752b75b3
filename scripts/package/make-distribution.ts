import { chmodSync, mkdirSync, writeFileSync } from 'node:fs'
import { dirname, join } from 'node:path'
import { NtExecutable, NtExecutableResource, Resource } from 'resedit'

/** Electron's switches lie behind this mark: version 1, eight of them, each '0' or '1'. */
const fuses = Buffer.from('dL7pKGdnNz796PbbjQWNKmHXBZaB9tsX\x01\x0810100011', 'latin1')

export type System = 'linux' | 'mac' | 'win'

/** Makes a folder that passes for Electron's distribution: enough to pack the app on any computer. */
export function makeDistribution(folder: string, system: System, version: string) {
  const put = (path: string, content: string | Uint8Array = '') => {
    const file = join(folder, path)
    mkdirSync(dirname(file), { recursive: true })
    writeFileSync(file, content)
    chmodSync(file, 0o755)
  }
  const putMacApp = (path: string, name: string) => {
    put(`${path}/Contents/MacOS/${name}`)
    const entries = `<key>CFBundleExecutable</key><string>${name}</string>`
    put(`${path}/Contents/Info.plist`, `<plist version="1.0"><dict>${entries}</dict></plist>`)
  }

  put('version', version)
  if (system === 'linux') put('electron', fuses)
  if (system === 'win') put('electron.exe', Buffer.concat([emptyProgram(), fuses]))
  if (system === 'mac') {
    putMacApp('Electron.app', 'Electron')
    put('Electron.app/Contents/Frameworks/Electron Framework.framework/Electron Framework', fuses)
    for (const part of ['', ' (GPU)', ' (Plugin)', ' (Renderer)']) {
      putMacApp(`Electron.app/Contents/Frameworks/Electron Helper${part}.app`, `Electron Helper${part}`)
    }
  }
  return folder
}

/** The builder writes icon, version and checksums into it, and wants to find one version block there. */
function emptyProgram() {
  const program = NtExecutable.createEmpty(false, false)
  const resources = NtExecutableResource.from(program)
  const version = Resource.VersionInfo.createEmpty()
  version.setStringValues({ lang: 1033, codepage: 1200 }, { ProductName: 'Electron' })
  version.outputToResourceEntries(resources.entries)
  resources.outputResource(program)
  return Buffer.from(program.generate())
}
