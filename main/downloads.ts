import { randomUUID } from 'node:crypto'
import { unlinkSync } from 'node:fs'
import { open, rename, unlink, writeFile } from 'node:fs/promises'
import { basename, dirname, join } from 'node:path'
import type { BrowserWindow } from 'electron'
import { readableFileName } from '#common/readable-file-name.ts'
import { type Clock, systemClock } from './clock.ts'
import type { Program } from './program.ts'
import { runTool } from './run-tool.ts'
import { t } from './texts.ts'

/** How long a download may stand still. Its whole length depends on the file and the line. */
const patience = 120_000

type Downloader = Pick<Program['electron'], 'app' | 'dialog'>

/** Saves files where the user says. What is incomplete never has the file's name, and goes when the app quits. */
export function createDownloads(
  { app, dialog }: Downloader,
  clock: Clock = systemClock,
  mark: (path: string) => Promise<unknown> = async () => {},
) {
  const partialFiles = new Set<string>()
  // The end of the process skips whatever would tidy up after a download.
  app.on('will-quit', () => {
    for (const path of partialFiles) {
      try {
        unlinkSync(path)
      } catch {
        // It has just gone, or can't be helped.
      }
    }
  })

  async function saveDownload(url: string, requestedName: string, window: BrowserWindow | undefined) {
    const address = new URL(url)
    const isLocal = ['localhost', '127.0.0.1', '[::1]'].includes(address.hostname)
    if (address.protocol !== 'https:' && !(address.protocol === 'http:' && isLocal)) {
      throw new Error(t('Unsupported download URL'))
    }
    const options = {
      title: t('Save file'),
      defaultPath: join(app.getPath('downloads'), cleanName(requestedName)),
      properties: ['createDirectory' as const, 'showOverwriteConfirmation' as const],
    }
    const { canceled, filePath } = await (window
      ? dialog.showSaveDialog(window, options)
      : dialog.showSaveDialog(options))
    if (canceled || !filePath) return null

    const partial = join(dirname(filePath), `.bots-download-${randomUUID()}.partial`)
    partialFiles.add(partial)
    try {
      await fetchInto(partial, address)
      // A disk that keeps no marks still takes the file.
      await mark(partial).catch(() => {})
      await rename(partial, filePath)
    } catch (error) {
      await unlink(partial).catch(() => {})
      throw new Error(t('Could not download this file. Please try again.'), { cause: error })
    } finally {
      partialFiles.delete(partial)
    }
    return { name: basename(filePath) }
  }

  async function fetchInto(path: string, address: URL) {
    const giveUp = new AbortController()
    let stopWaiting = () => {}
    const waitForMore = () => {
      stopWaiting()
      stopWaiting = clock.after(patience, () => giveUp.abort(new Error('The download stands still.')))
    }
    waitForMore()
    try {
      const { ok, status, body } = await fetch(address, { signal: giveUp.signal })
      if (!ok || !body) throw new Error(`The service answered ${status}.`)
      const file = await open(path, 'wx', 0o600)
      try {
        for await (const piece of body) {
          waitForMore()
          await file.appendFile(piece)
        }
      } finally {
        await file.close()
      }
    } finally {
      stopWaiting()
      giveUp.abort()
    }
  }

  return { saveDownload }
}

/** The name alone, without what some file system can't have in it. */
function cleanName(requested: string) {
  const last = requested.replaceAll('\\', '/').split('/').at(-1) ?? ''
  const readable = readableFileName(last)
  // biome-ignore lint/suspicious/noControlCharactersInRegex: these are what a name must not have.
  const name = readable.replace(/[\u0000-\u001f\u007f<>:"|?*]/g, '_').trim()
  if (['', '.', '..'].includes(name)) throw new Error(t('Invalid file name'))
  return name
}

/**
 * Tells the system that a file comes from the internet, as browsers do: it warns of programs then, and office programs
 * run nothing in it. The mark goes along when the file is renamed.
 */
export async function markAsDownloaded(path: string, platform: NodeJS.Platform, run = runTool) {
  if (platform === 'win32') await writeFile(`${path}:Zone.Identifier`, '[ZoneTransfer]\r\nZoneId=3\r\n')
  if (platform !== 'darwin') return
  const time = Math.floor(Date.now() / 1000).toString(16)
  const mark = ['-w', 'com.apple.quarantine', `0081;${time};Tandelo;`]
  await run('/usr/bin/xattr', [...mark, path], { patience: 5_000 })
}

export function registerDownloads({ electron, platform, mainWindow, messages }: Program) {
  const { saveDownload } = createDownloads(electron, systemClock, (path) => markAsDownloaded(path, platform))
  messages.answer('download-file', (url, name) => {
    if (typeof url !== 'string' || typeof name !== 'string') throw new Error(t('Invalid download request'))
    return saveDownload(url, name, mainWindow.window())
  })
}
