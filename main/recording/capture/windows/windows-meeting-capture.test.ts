import { randomUUID } from 'node:crypto'
import { EventEmitter } from 'node:events'
import { mkdtemp, readdir, readFile, rm } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { expect, onTestFinished, test, vi } from 'vitest'
import type { CaptureCommand, CaptureEvents, CaptureTrack } from '#bridge/contract.ts'
import { faultsOf, readMarks, type Track, whole, writeMarks } from '#local/capture/sound-marks.ts'
import { findProgram } from '#scripts/find-program.ts'
import { createPlayedClock } from '../../../played-clock.test-support.ts'
import type { LiveMeeting } from '../../equipment/live-meeting.ts'
import { createRecordingFolders } from '../../recording-folders.ts'
import { createWindowsMeetingCapture } from './windows-meeting-capture.ts'

const ffmpeg = findProgram('ffmpeg') ?? 'ffmpeg'
const disk = vi.hoisted(() => ({ free: Number.POSITIVE_INFINITY }))

/** A disk with so many bytes left. A full one still takes the beginning of what is written, as real ones do. */
vi.mock('node:fs/promises', async (importOriginal) => {
  const real = await importOriginal<typeof import('node:fs/promises')>()
  type Write = (
    bytes: Uint8Array,
    from: number,
    length: number,
    at: number,
  ) => Promise<{ bytesWritten: number }>
  return {
    ...real,
    async open(...args: Parameters<typeof real.open>) {
      const file = await real.open(...args)
      const write = file.write.bind(file) as Write
      const writeWhatFits: Write = async (bytes, from, length, at) => {
        if (disk.free === 0) throw Object.assign(new Error('No space left on device'), { code: 'ENOSPC' })
        const written = await write(bytes, from, Math.min(length, disk.free), at)
        disk.free -= written.bytesWritten
        return written
      }
      return Object.assign(file, { write: writeWhatFits })
    },
    async rm(...args: Parameters<typeof real.rm>) {
      const found = await real.stat(args[0]).catch(() => undefined)
      await real.rm(...args)
      disk.free += found?.size ?? 0
    },
  }
})

type Handler = (event: object, ...args: unknown[]) => unknown

/** Electron as far as the engine needs it. Its recorder pages do what they are told, and send what the test has them hear. */
function pretendElectron() {
  const ipcMain = Object.assign(new EventEmitter(), {
    handlers: new Map<string, Handler>(),
    handle: (channel: string, handler: Handler) => void ipcMain.handlers.set(channel, handler),
    removeHandler: (channel: string) => void ipcMain.handlers.delete(channel),
  })
  const pages: ReturnType<typeof openPage>[] = []
  /** What a page does before it answers. */
  const work: { [Action in CaptureCommand['action']]?: () => Promise<void> } = {}

  function openPage(channel: string) {
    const mainFrame = {}
    const commands: CaptureCommand[] = []
    const contents = Object.assign(new EventEmitter(), {
      mainFrame,
      session: {
        setPermissionCheckHandler() {},
        setPermissionRequestHandler() {},
        setDisplayMediaRequestHandler() {},
      },
      setWindowOpenHandler() {},
      async executeJavaScript(script: string) {
        const command: CaptureCommand = JSON.parse(/detail: (.*) }\)\)$/.exec(script)?.[1] ?? '')
        commands.push(command)
        await work[command.action]?.()
        const timing = { microphoneOffset: 0, videoOffset: 0 }
        ipcMain.emit(`${channel}-result`, { senderFrame: mainFrame }, command.id, timing)
      },
    })
    return {
      contents,
      said: () => commands.map(({ action, value }) => (value === undefined ? action : { [action]: value })),
      /** One piece of what a recorder made. */
      send: async (track: CaptureTrack, id: number, begins: number, bytes: Uint8Array) =>
        ipcMain.handlers.get(`${channel}-chunk`)?.({ senderFrame: mainFrame }, { track, id, begins }, bytes),
      tell: <Kind extends keyof CaptureEvents>(kind: Kind, value: CaptureEvents[Kind]) =>
        ipcMain.emit(`${channel}-event`, { senderFrame: mainFrame }, kind, value),
      crash: () => contents.emit('render-process-gone'),
    }
  }

  class BrowserWindow {
    webContents: ReturnType<typeof openPage>['contents']
    constructor({ webPreferences }: { webPreferences: { additionalArguments: string[] } }) {
      const [, channel = ''] = webPreferences.additionalArguments[0]?.split('=') ?? []
      const page = openPage(channel)
      pages.push(page)
      this.webContents = page.contents
    }
    async loadFile() {}
    isDestroyed = () => false
    destroy() {}
  }
  const desktopCapturer = { getSources: async () => [{ id: 'window:5:0', name: 'Budget' }] }
  return { electron: { BrowserWindow, ipcMain, desktopCapturer } as never, pages, work }
}

async function openEngine() {
  const root = await mkdtemp(join(tmpdir(), 'windows-'))
  onTestFinished(() => rm(root, { recursive: true, force: true }))
  const { electron, pages, work } = pretendElectron()
  const clock = createPlayedClock()
  const onUnexpectedStop = vi.fn()
  const nothing = () => {}
  const live = { dispose: nothing, startRecording: nothing, finish: async () => {}, setPaused: nothing }
  const engine = createWindowsMeetingCapture({
    electron,
    clock,
    file: (path) => path,
    lookForCalls: () => Promise.reject(new Error('Nobody calls')),
    encoder: ffmpeg,
    createLiveMeeting: ({ id }) => ({ id, ...live, state: { status: 'complete' } }) as unknown as LiveMeeting,
  })({
    apiUrl: 'http://service',
    folders: createRecordingFolders({
      root,
      now: clock.now,
      forget: async () => {},
      sync: async () => {},
    }),
    recordingCredentials: async () => 'token',
    onLiveChanged: nothing,
    onAudioLevel: nothing,
    onVideoStopped: nothing,
    onCaptureStatus: nothing,
    onUnexpectedStop,
  })
  async function start(id = randomUUID()) {
    await engine.start({ id, owner: 'mira', title: 'Budget', titleSource: 'call', countdown: false })
    return join(root, id)
  }
  /** Marked sound as a recorder delivers it, cut anywhere. */
  async function hear(seconds: number, track: Track) {
    const file = join(root, `${track}.webm`)
    await writeMarks(file, seconds, track, { ffmpeg })
    const bytes = await readFile(file)
    return Array.from({ length: seconds }, (_, i) => {
      const cut = (part: number) => Math.floor((part * bytes.length) / seconds)
      return bytes.subarray(cut(i), cut(i + 1))
    })
  }
  return { engine, pages, work, clock, start, hear, onUnexpectedStop }
}

const complete = (
  id: string,
  engine: Awaited<ReturnType<typeof openEngine>>['engine'],
  signal = new AbortController().signal,
) => engine.complete({ id, title: 'Budget', retry: true }, signal)

test('a recorder page that crashes is followed by another, and all sound stays in its place', async () => {
  const { engine, pages, clock, start, hear, onUnexpectedStop } = await openEngine()
  const id = randomUUID()
  const folder = await start(id)
  const [pieces, voice] = [await hear(4, 'system'), await hear(4, 'microphone')]
  for (const piece of pieces) await pages[0]?.send('system', 1, 0, piece)
  // This recorder was the first one to hear anything.
  for (const piece of voice) await pages[0]?.send('microphone', 1, 5, piece)
  clock.pass(12_000)
  await engine.pause()
  clock.pass(60_000)
  pages[0]?.crash()
  await expect.poll(() => pages[1]?.said()).toMatchObject([{ start: { begins: 12 } }, 'pause'])
  await engine.resume()
  for (const piece of pieces) await pages[1]?.send('system', 2, 12, piece)
  await engine.stop()
  await complete(id, engine)
  const seconds = async (track: Track) =>
    (await readMarks(join(folder, `${track}.m4a`), track, { ffmpeg })).map(({ at }) => Math.round(at))
  expect(await seconds('system')).toEqual([0, 1, 2, 3, 12, 13, 14, 15])
  expect(await seconds('microphone')).toEqual([5, 6, 7, 8])
  expect(onUnexpectedStop).not.toHaveBeenCalled()
})

test('a page that crashes at once again ends the recording', async () => {
  const { pages, clock, start, onUnexpectedStop } = await openEngine()
  await start()
  pages[0]?.crash()
  await expect.poll(() => pages[1]?.said()).toHaveLength(1)
  clock.pass(5_000)
  pages[1]?.crash()
  await expect
    .poll(() => onUnexpectedStop.mock.calls)
    .toMatchObject([[{ message: 'Recording stopped unexpectedly; local files retained.' }]])
})

test('a stop gets whatever a page has left that crashes, be it before or meanwhile', async () => {
  const { engine, pages, work, clock, start, onUnexpectedStop } = await openEngine()
  await start()
  clock.pass(12_000)
  pages[0]?.crash()
  await engine.pause()
  await engine.stop()
  work.stop = async () => {
    await Promise.resolve()
    pages.at(-1)?.crash()
  }
  await start()
  await engine.stop()
  await start()
  expect(onUnexpectedStop).not.toHaveBeenCalled()
})

test('who stops a recording that is breaking off gets its last pieces, and the next one is left alone', async () => {
  const { engine, pages, work, start, onUnexpectedStop } = await openEngine()
  const folder = await start()
  const lastPieces = Promise.withResolvers<void>()
  work.stop = () => lastPieces.promise
  pages[0]?.tell('error', 'Unable to save recording. Check available disk space.')
  let hasStopped = false
  const stopped = engine.stop().then(() => {
    hasStopped = true
  })
  await pages[0]?.send('system', 1, 0, new Uint8Array(100))
  expect(hasStopped).toBe(false)
  lastPieces.resolve()
  await stopped
  expect(await readdir(folder)).toContain('system-1-0.000.webm')
  await start()
  expect(onUnexpectedStop).not.toHaveBeenCalled()
})

test('whoever mutes while the page begins to record is muted', async () => {
  const { engine, pages, work, start } = await openEngine()
  const beginning = Promise.withResolvers<void>()
  work.start = () => beginning.promise
  const started = start()
  await expect.poll(() => pages[0]?.said()).toMatchObject([{ start: { microphone: true } }])
  await engine.changeAudio('microphone', false)
  beginning.resolve()
  await started
  expect(pages[0]?.said()).toContainEqual({ microphone: false })
})

test('what is filmed can be chosen while the page begins to record, and so can nothing', async () => {
  const { engine, pages, work, start } = await openEngine()
  const choose = () =>
    engine.selectWindow({ windowId: 5, appName: 'Zoom', windowTitle: 'Budget', processId: 7 })
  work.start = choose
  await start()
  expect(pages[0]?.said()).toMatchObject([{ start: {} }, { video: 'window:5:0' }])
  await engine.stop()

  await choose()
  work.start = () => engine.changeVideo(false)
  const folder = await start()
  expect(pages[1]?.said()).toMatchObject([{ start: { source: 'window:5:0' } }, { video: null }])
  await pages[1]?.send('video', 1, 0, new Uint8Array(100))
  await engine.stop()
  expect(await readdir(folder)).not.toContainEqual(expect.stringContaining('video'))
})

test('a recording doesn’t seem to run when its page has crashed over a window chosen while it began', async () => {
  const { engine, pages, work, start } = await openEngine()
  work.start = () =>
    engine.selectWindow({ windowId: 5, appName: 'Zoom', windowTitle: 'Budget', processId: 7 })
  work.video = async () => void pages[0]?.crash()
  await expect(start()).rejects.toThrow('Recorder closed')
})

test('who has muted the computer finds it muted at the next recording, but never both sounds, and nobody else does', async () => {
  const { engine, pages, start } = await openEngine()
  const record = async () => {
    await start()
    await engine.stop()
  }
  await engine.changeAudio('system-audio', false)
  await record()
  await engine.changeAudio('microphone', false)
  await record()
  await engine.changeAudio('system-audio', false)
  engine.forgetUser()
  await record()
  expect(pages.map((page) => page.said()[0])).toMatchObject([
    { start: { microphone: true, systemAudio: false } },
    { start: { microphone: true, systemAudio: true } },
    { start: { microphone: true, systemAudio: true } },
  ])
})

test('the conversion of a recording ends once nobody wants that any more', async () => {
  const { engine, pages, start, hear } = await openEngine()
  const id = randomUUID()
  const folder = await start(id)
  for (const piece of await hear(1, 'system')) await pages[0]?.send('system', 1, 0, piece)
  await engine.stop()
  const kept = await readdir(folder)
  const unwanted = new AbortController()
  const completed = complete(id, engine, unwanted.signal)
  unwanted.abort()
  await expect(completed).rejects.toThrow()
  expect(await readdir(folder)).toEqual(kept)
})

test('a full disk costs the picture, and no sound', async () => {
  const { engine, pages, start, hear, onUnexpectedStop } = await openEngine()
  const id = randomUUID()
  const folder = await start(id)
  const pieces = await hear(4, 'system')
  onTestFinished(() => {
    disk.free = Number.POSITIVE_INFINITY
  })
  await pages[0]?.send('video', 1, 0, new Uint8Array(100_000))
  disk.free = 10_000
  for (const piece of pieces) await pages[0]?.send('system', 1, 0, piece)
  expect(await readdir(folder)).not.toContainEqual(expect.stringContaining('video'))
  await expect.poll(() => pages[0]?.said()).toContainEqual({ video: null })
  disk.free = 100
  expect(await pages[0]?.send('system', 1, 0, new Uint8Array(200))).toEqual({
    error: 'Unable to save recording. Check available disk space.',
  })
  disk.free = Number.POSITIVE_INFINITY
  await engine.stop()
  await complete(id, engine)
  expect(faultsOf(await readMarks(join(folder, 'system.m4a'), 'system', { ffmpeg }), 0, 3)).toEqual(whole)
  expect(onUnexpectedStop).not.toHaveBeenCalled()
})
