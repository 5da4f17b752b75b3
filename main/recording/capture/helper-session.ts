import type { ChildProcess } from 'node:child_process'
import { randomUUID } from 'node:crypto'
import type { Clock } from '../../clock.ts'
import { readLines } from '../../lines.ts'
import { t } from '../../texts.ts'
import type { CaptureStatus } from '../equipment/capture-engine.ts'

/** What the user chose to be filmed, or what the helper changed to. */
export type CaptureSource = {
  /** 0 or absent for a whole screen. */
  windowId?: number
  sourceKind: 'window' | 'display'
  appName: string
  windowTitle: string
  bundleId?: string
  processId?: number
  sourceIcon?: string
}

/** One line of a running helper. It may say several things at once. */
export type HelperLine = {
  /** Sound as base64: the mix, and each of its sources alone. */
  pcm?: string
  micPCM?: string
  computerPCM?: string
  /** The command with this id is done, or refused. */
  ack?: string
  success?: boolean
  source?: CaptureSource
  audioLevel?: number
  captureStatus?: CaptureStatus
  /** The meeting's window is back, with another id. */
  videoRecovered?: unknown
  windowId?: number
  videoStopped?: unknown
  error?: string
  ready?: boolean
}

export type HelperAction = 'pause' | 'resume' | 'video' | 'microphone' | 'system-audio' | 'choose'

const answerTime = 35_000
/** The user looks for the right window meanwhile. */
const choiceTime = 130_000

/** Talks to one running capture helper. */
export class HelperSession {
  /** Resolves to its exit status when it ends; null when it was killed, an error when it never began. */
  readonly ended: Promise<number | null | Error>
  hasEnded = false
  /** Gets each line; undefined stands for one that can't be read. */
  take: (line: HelperLine | undefined) => void

  readonly #child: ChildProcess
  readonly #clock: Clock
  readonly #waiting = new Map<string, (isDone: boolean) => void>()

  constructor(child: ChildProcess, clock: Clock, take: HelperSession['take']) {
    this.take = take
    this.#child = child
    this.#clock = clock
    const end = (result: number | null | Error) => {
      this.hasEnded = true
      for (const settle of [...this.#waiting.values()]) settle(false)
      return result
    }
    this.ended = new Promise((resolve) => {
      child.once('exit', (status) => resolve(end(status)))
      child.once('error', (error) => resolve(end(error)))
    })
    // Writing to a helper that has just ended fails. Its end is told anyway.
    child.stdin?.on('error', () => {})
    if (child.stdout)
      readLines(child.stdout, (text) => {
        const line = parse(text)
        if (line?.ack) this.#waiting.get(line.ack)?.(line.success === true)
        this.take(line)
      })
  }

  write(line: object) {
    this.#child.stdin?.write(`${JSON.stringify(line)}\n`)
  }

  /** Resolves once the helper has done it. */
  command(action: HelperAction, window?: number) {
    const id = randomUUID()
    return new Promise<void>((resolve, reject) => {
      if (this.hasEnded) return reject(new Error(t('Unable to change recording source')))
      const settle = (failure?: string) => {
        endWait()
        this.#waiting.delete(id)
        if (failure) reject(new Error(failure))
        else resolve()
      }
      const endWait = this.#clock.after(action === 'choose' ? choiceTime : answerTime, () =>
        settle(t('Recording control timed out')),
      )
      this.#waiting.set(id, (isDone) => settle(isDone ? undefined : t('Unable to change recording source')))
      this.write({ id, action, ...(window !== undefined && { window }) })
    })
  }

  /** Lets it finish its files, and end. */
  stop() {
    this.#child.stdin?.end('stop\n')
  }

  kill() {
    this.#child.kill('SIGKILL')
  }
}

function parse(text: string): HelperLine | undefined {
  try {
    const line: unknown = JSON.parse(text)
    return typeof line === 'object' && line !== null ? line : undefined
  } catch {
    return undefined
  }
}
