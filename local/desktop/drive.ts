import { type ChildProcess, spawn } from 'node:child_process'
import { mkdtemp, rm } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { setTimeout as wait } from 'node:timers/promises'
import { fileURLToPath } from 'node:url'
import { type Browser, chromium, type Page } from 'playwright-core'
import type { ControlAnswer, ControlRequest, Controls } from './controls.ts'

export type LaunchOptions = {
  /** The built main process; the app's own by default. */
  main?: string
  /** Arguments for the app, such as a link. */
  args?: string[]
  env?: NodeJS.ProcessEnv
  /** Where everything the app stores lies. Without it, a folder that goes with the app. */
  home?: string
  packaged?: boolean
  mac?: boolean
  windows?: boolean
  refusing?: boolean
}

export type Desktop = Awaited<ReturnType<typeof launchDesktop>>

/** Starts the desktop app on its stand-in for Electron, for a test that looks at it and operates it. */
export async function launchDesktop({ env, args = [], ...options }: LaunchOptions = {}) {
  const home = options.home ?? (await mkdtemp(join(tmpdir(), 'desktop-')))
  const start = (args: string[]) => startProcess({ ...options, home, args, env })
  const app = start(args)
  let browser: Browser | undefined

  const exit = app.exit.then(async (end) => {
    await browser?.close()
    if (!options.home) await rm(home, { recursive: true, force: true, maxRetries: 5 })
    return end
  })

  /** The page of a window, in the order in which the app made them, once it has loaded. */
  const window = async (place = 0): Promise<Page> => {
    const pageId = await until('window', async () => {
      const shown = (await app.controls.windows())[place]
      return shown?.isLoaded ? shown.pageId : undefined
    })
    browser ??= await chromium.connectOverCDP((await app.controls.browserAddress()) ?? '')
    const pages = browser.contexts().flatMap((context) => context.pages())
    for (const page of pages) {
      const session = await page.context().newCDPSession(page)
      const { targetInfo } = await session.send('Target.getTargetInfo')
      await session.detach()
      if (targetInfo.targetId === pageId) return page
    }
    return wait(20).then(() => window(place))
  }

  const own = {
    home,
    window,
    /** Launches the app once more, as a person or a link does, and waits until that process has ended. */
    secondInstance: (args: string[] = []) => start(args).exit,
    /** What the app has printed so far. */
    output: app.output,
    waitForExit: () => exit,
    /** Ends the process at once, as a power cut would. */
    crash: () => void app.process.kill('SIGKILL'),
    /** Ends the app however it feels about it: for the end of a test. */
    async [Symbol.asyncDispose]() {
      // Node never tells of the end of a process from which one has disconnected oneself.
      if (app.process.connected) await app.controls.exit().catch(() => {})
      await exit
    },
  }
  return Object.assign(app.controls, own)
}

const patience = 120_000

/** Waits for what the app is about to do. */
export async function until<Found>(what: string, find: () => Promise<Found | undefined | false>) {
  for (const end = Date.now() + patience; Date.now() < end; await wait(20)) {
    const found = await find()
    if (found) return found
  }
  throw new Error(`The desktop app showed no ${what} within ${patience / 1000} s.`)
}

function startProcess({ main, args = [], env, home, packaged, mac, windows, refusing }: LaunchOptions) {
  const options = [
    ...['--headless', '--driven', `--home=${home}`],
    ...(main ? [`--main=${main}`] : []),
    ...(packaged ? ['--packaged'] : []),
    ...(mac ? ['--mac'] : []),
    ...(windows ? ['--windows'] : []),
    ...(refusing ? ['--refusing'] : []),
  ]
  const child = spawn(
    process.execPath,
    [fileURLToPath(new URL('./main.ts', import.meta.url)), ...options, '--', ...args],
    { env: { ...process.env, ...env }, stdio: ['ignore', 'pipe', 'pipe', 'ipc'], serialization: 'advanced' },
  )
  const printed: string[] = []
  child.stdout?.setEncoding('utf8').on('data', (text) => printed.push(text))
  child.stderr?.setEncoding('utf8').on('data', (text) => printed.push(text))
  const output = () => printed.join('')
  const exit = new Promise<{ code: number | null; output: string }>((resolve) => {
    child.once('close', (code) => resolve({ code, output: output() }))
  })
  return { process: child, output, exit, controls: connectControls(child, output) }
}

type RemoteControls = {
  [Name in keyof Controls]: (
    ...args: Parameters<Controls[Name]>
  ) => Promise<Awaited<ReturnType<Controls[Name]>>>
}

function connectControls(child: ChildProcess, output: () => string) {
  const waiting = new Map<number, PromiseWithResolvers<unknown>>()
  child.on('message', ({ id, error, result }: ControlAnswer) => {
    if (error === undefined) waiting.get(id)?.resolve(result)
    else waiting.get(id)?.reject(new Error(error))
    waiting.delete(id)
  })
  child.once('close', () => {
    for (const { reject } of waiting.values()) reject(new Error(`The desktop app has ended.\n${output()}`))
  })
  let lastId = 0
  const call = (name: keyof Controls, args: unknown[]) => {
    const answer = Promise.withResolvers<unknown>()
    const request: ControlRequest = { id: ++lastId, name, args }
    waiting.set(request.id, answer)
    child.send(request, (failure) => {
      if (failure) answer.reject(new Error(`The desktop app has ended.\n${output()}`))
    })
    return answer.promise
  }
  return new Proxy({} as RemoteControls, {
    get(own, name) {
      // `await` asks every object whether it is a promise.
      if (name in own || name === 'then' || typeof name === 'symbol') return Reflect.get(own, name)
      return (...args: unknown[]) => call(name as keyof Controls, args)
    },
  })
}
