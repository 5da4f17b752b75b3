/*
 * Opens a hidden window that does the recording, and connects it to the main process over channels
 * of its own. Commands go in as events dispatched by a script, and their answers come back as
 * messages, matched by id through `waiting`. Recorded pieces are checked and handed to `append`,
 * other news to `on`. Closing happens once, and fails whatever still waits; a crash closes too,
 * and then calls `onCrash`.
 */
import { randomUUID } from 'node:crypto'
import type { BrowserWindow } from 'electron'
import type { CaptureCommand, CaptureEvents, CaptureTrack, RecorderFile } from '#bridge/contract.ts'
import { captureCalls, captureSends } from '#bridge/contract.ts'
import type { Clock } from '../../../clock.ts'
import type { Electron } from '../../../program.ts'
import { t } from '../../../texts.ts'
import { createWindowMessages } from '../../../window-messages.ts'

const answerTime = 60_000
/**
 * In bytes, 8,388,608: a larger piece is refused whole, not cut.
 */
const largestPiece = 8 * 1024 * 1024
const trackNames: readonly CaptureTrack[] = ['system', 'microphone', 'video']

type RecorderPageOptions = {
  electron: Pick<Electron, 'BrowserWindow' | 'desktopCapturer' | 'ipcMain' | 'session'>
  clock: Clock
  /** The path of a file that comes with the program. */
  file: (path: string) => string
  /** Resolves once the piece is saved. */
  append: (file: RecorderFile, bytes: Uint8Array) => Promise<void>
  on: <Kind extends keyof CaptureEvents>(kind: Kind, value: CaptureEvents[Kind]) => void
  /** The page is gone without having been closed. */
  onCrash: () => void
}

/**
 * Takes `id` from each kind of command separately. A plain `Omit` on the union would keep only the
 * fields they all share, and lose `value`.
 */
type Command = CaptureCommand extends infer One
  ? One extends CaptureCommand
    ? Omit<One, 'id'>
    : never
  : never

/** A hidden page that records with the browser's own means. There is one for each recording. */
export async function openRecorderPage(options: RecorderPageOptions) {
  const { electron, clock, file, append, on, onCrash } = options
  // Random, so that two pages never get each other's messages. It also names the partition, which
  // Electron keeps in memory without a `persist:` prefix.
  const channel = `windows-capture-${randomUUID()}`
  const waiting = new Map<string, PromiseWithResolvers<unknown>>()
  let isOpen = true

  // The window is never shown, and Chromium would slow its timers if throttling were left on.
  const window: BrowserWindow = new electron.BrowserWindow({
    show: false,
    webPreferences: {
      preload: file('out/bridge/windows-capture.cjs'),
      additionalArguments: [`--capture-channel=${channel}`],
      partition: channel,
      sandbox: true,
      contextIsolation: true,
      backgroundThrottling: false,
    },
  })
  const { webContents } = window
  const { session } = webContents
  // Grants capture to this page alone, and only until it is closed. A check that comes without a
  // page is refused.
  const mayCapture = (asking: unknown, permission: string) =>
    isOpen && asking === webContents && ['media', 'display-capture'].includes(permission)
  session.setPermissionCheckHandler((asking, permission) => mayCapture(asking, permission))
  session.setPermissionRequestHandler((asking, permission, answer) => answer(mayCapture(asking, permission)))
  session.setDisplayMediaRequestHandler(async (request, answer) => {
    const isOurs = isOpen && request.frame === webContents.mainFrame
    // Takes the first screen listed. A listing that fails counts as empty, so the page still gets
    // an answer instead of waiting for one.
    const [screen] = isOurs ? await listSources(electron, ['screen']).catch(() => []) : []
    // Windows gives the computer's sound only together with a screen.
    answer(screen ? { video: screen, audio: 'loopback' } : {})
  })
  webContents.setWindowOpenHandler(() => ({ action: 'deny' }))
  webContents.on('will-navigate', (event) => event.preventDefault())

  type Channels = {
    calls: Record<string, (file: RecorderFile, bytes: Uint8Array) => Promise<void>>
    sends: Record<string, (...args: never[]) => void>
    events: object
  }
  const messages = createWindowMessages<Channels>({
    ...electron,
    page: () => (isOpen ? webContents : undefined),
    refusal: () => 'Invalid recording chunk',
  })
  const endings = [
    messages.answer(channel + captureCalls.chunk, async (target, bytes) => {
      // `Object` turns null or undefined into an empty object, which then fails the checks below
      // like any other invalid piece.
      const { track, id, begins } = Object(target) as RecorderFile
      const isPiece = bytes instanceof Uint8Array && bytes.byteLength <= largestPiece
      // Written as `!(begins >= 0)` because NaN and a missing value must fail too; `begins < 0`
      // would let them through.
      if (!isPiece || !trackNames.includes(track) || !Number.isSafeInteger(id) || !(begins >= 0))
        throw new Error('Invalid recording chunk')
      await append({ track, id, begins }, bytes)
    }),
    messages.hear(channel + captureSends.result, (id: string, value: unknown, error?: string) => {
      // An answer after the time limit finds no entry, and is ignored.
      const command = waiting.get(id)
      waiting.delete(id)
      if (error) command?.reject(new Error(t(error)))
      else command?.resolve(value)
    }),
    messages.hear(channel + captureSends.event, (kind: keyof CaptureEvents, value: never) => on(kind, value)),
  ]

  function close() {
    if (!isOpen) return
    // Goes first, so that a process ending through `destroy` isn't taken for a crash.
    isOpen = false
    for (const { reject } of waiting.values()) reject(new Error('Recorder closed'))
    for (const end of endings) end()
    if (!window.isDestroyed()) window.destroy()
  }
  webContents.on('render-process-gone', () => {
    if (!isOpen) return
    // Pending commands are rejected before `onCrash` runs, so its receiver can begin anew.
    close()
    onCrash()
  })

  try {
    await window.loadFile(file('out/renderer/recorder.html'))
  } catch (error) {
    close()
    throw error
  }

  /** Resolves to the page's answer. */
  async function request(command: Command): Promise<unknown> {
    if (!isOpen) throw new Error('Recorder closed')
    const id = randomUUID()
    const answer = Promise.withResolvers<unknown>()
    // Entered before the script runs, since the page may answer while it is still running.
    waiting.set(id, answer)
    // The page may close while it still takes the command, when nobody waits for the answer yet.
    answer.promise.catch(() => {})
    // Gives up on this one command only; the page stays open.
    const endWait = clock.after(answerTime, () =>
      answer.reject(new Error(t('Recording operation timed out'))),
    )
    try {
      const detail = JSON.stringify({ ...command, id }).replaceAll('<', '\\u003c')
      const event = `dispatchEvent(new CustomEvent('capture-command', { detail: ${detail} }))`
      // Only a user's gesture opens the way to a screen.
      await webContents.executeJavaScript(event, true)
      return await answer.promise
    } finally {
      endWait()
      waiting.delete(id)
    }
  }

  return {
    request,
    close,
    start: (value: Extract<Command, { action: 'start' }>['value']) => request({ action: 'start', value }),
    stop: () => request({ action: 'stop' }),
  }
}

export type RecorderPage = Awaited<ReturnType<typeof openRecorderPage>>

/**
 * A thumbnail size of zero spares Electron from making a picture of each source.
 */
export const listSources = (
  { desktopCapturer }: Pick<Electron, 'desktopCapturer'>,
  types: ('screen' | 'window')[],
) => desktopCapturer.getSources({ types, thumbnailSize: { width: 0, height: 0 } })
