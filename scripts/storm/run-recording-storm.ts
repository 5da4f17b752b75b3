import { type ChildProcess, fork } from 'node:child_process'
import { once } from 'node:events'
import { mkdtemp, rm, writeFile } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { setTimeout as wait } from 'node:timers/promises'
import { fileURLToPath } from 'node:url'
import { faultsOf, readMarks } from '#local/capture/sound-marks.ts'
import { mediaOf } from '#local/service/recording-media.ts'
import { type LocalService, startLocalService } from '#local/service/service.ts'
import { findProgram } from '../find-program.ts'
import { createFaults } from './faults.ts'
import { createRandom, type Random } from './random.ts'
import type { RecorderAct, RecorderState } from './recorder.ts'

/** People who record at the same time, each on a computer of their own. */
const computers = 4
const accessTokenSeconds = 10
/** In milliseconds: what hasn't arrived by then, after the storm, counts as lost. */
const longestCalm = 60_000

type Recording = {
  id: string
  title: string
  /** Its user threw it away, or never confirmed it. */
  isUnwanted: boolean
  /** Whole seconds that were certainly heard. */
  seconds: number
}

/** In seconds. Where a kill cut the last second's sound, its place can't be told more exactly. */
const slack = 0.05

/** One run of the app, until it ends or is killed. */
async function openApp(root: string, service: LocalService, diskFails: number) {
  const script = fileURLToPath(new URL('recorder.ts', import.meta.url))
  const app: ChildProcess = fork(script, [root, service.apiUrl, String(diskFails)], {
    stdio: ['ignore', 'inherit', 'inherit', 'ipc'],
  })
  const ended = once(app, 'exit')
  const waiting = new Map<number, PromiseWithResolvers<RecorderState | undefined>>()
  await once(app, 'message')
  app.on('message', (state: RecorderState & { number: number }) => waiting.get(state.number)?.resolve(state))
  void ended.then(() => {
    for (const { resolve } of waiting.values()) resolve(undefined)
  })
  let last = 0
  return {
    /** Resolves to what the app shows afterwards; undefined when it was killed. */
    async ask(wish: RecorderAct) {
      if (!app.connected) return undefined
      last += 1
      const answer = Promise.withResolvers<RecorderState | undefined>()
      waiting.set(last, answer)
      app.send({ ...wish, number: last }, () => {})
      return answer.promise
    },
    async kill() {
      app.kill('SIGKILL')
      await ended
    },
  }
}

/** A user who records one meeting after another, while everything around them fails. */
async function record(random: Random, service: LocalService, number: number, count: number) {
  const root = await mkdtemp(join(tmpdir(), 'storm-'))
  const email = `user-${number}@example.com`
  const { user } = service.signIn(email)
  const recordings: Recording[] = []
  let retries = 0

  async function signIn(app: Awaited<ReturnType<typeof openApp>>) {
    await app.ask({ act: 'token', token: service.signIn(email).access_token })
    return app.ask({ act: 'sign in', owner: user.id })
  }

  async function recordOne(title: string) {
    const app = await openApp(root, service, 0.1)
    if ((await signIn(app))?.pending.length && random.next() < 0.3) {
      retries += 1
      void app.ask({ act: 'retry' })
      await wait(random.between(0, 800))
    }
    const countdown = random.next() < 0.4
    const started = await app.ask({ act: 'start', title, countdown })
    if (!started?.active) return app.kill()
    const since = performance.now()
    const recording: Recording = { id: started.active, title, isUnwanted: countdown, seconds: 0 }
    recordings.push(recording)
    /** The last second may be cut in its middle, and the encoder holds another one back. */
    const heard = () => Math.max(0, Math.floor((performance.now() - since) / 1000) - 2)

    await wait(random.between(300, 1_500))
    if (countdown && random.next() < 0.7 && (await app.ask({ act: 'confirm' }))) recording.isUnwanted = false
    await wait(random.between(500, 2_500))
    // The token has become old by now; for some it can't be renewed.
    await app.ask({ act: 'token', token: random.next() < 0.8 ? service.signIn(email).access_token : null })

    const fate = random.next()
    recording.seconds = heard()
    if (fate < 0.25) return app.kill()
    if (fate < 0.35) await app.ask({ act: 'kill the helper' })
    else if (fate < 0.45) await app.ask({ act: 'sign in', owner: null })
    else if (fate < 0.6) {
      recording.isUnwanted = true
      const stopping = random.next() < 0.5 ? app.ask({ act: 'stop' }) : undefined
      await app.ask({ act: 'discard' })
      await stopping
    } else {
      await app.ask({ act: 'stop' })
      // Killed while it mixes or uploads, or after that.
      await wait(random.between(0, 3_000))
    }
    await app.kill()
  }

  for (let done = 0; done < count; done += 1) await recordOne(`Meeting ${number}.${done + 1}`)

  /** The storm is over, and the user comes back. */
  async function finish() {
    const end = Date.now() + longestCalm
    const app = await openApp(root, service, 0)
    for (let state = await signIn(app); state?.pending.length && Date.now() < end; ) {
      retries += 1
      await app.ask({ act: 'token', token: service.signIn(email).access_token })
      await app.ask({ act: 'retry' })
      state = await app.ask({ act: 'look' })
    }
    await app.kill()
    await rm(root, { recursive: true, force: true })
  }
  return { recordings, finish, user, retries: () => retries }
}

/** What of a recording is missing at the service, in words; nothing when it is whole. */
async function faultsIn({ id, seconds }: Recording, service: LocalService, owner: string) {
  const account = service.world.accounts.get(owner)
  const parts = account && mediaOf(account).get(id)?.get('audio')?.parts
  if (!parts) return seconds > 0 ? ['nothing arrived'] : []
  const file = join(tmpdir(), `${id}.m4a`)
  await writeFile(file, Buffer.concat(parts))
  try {
    const faults: string[] = []
    for (const track of ['system', 'microphone'] as const) {
      const marks = await readMarks(file, track, { ffmpeg: findProgram('ffmpeg') ?? 'ffmpeg' })
      const { missing, doubled, moved } = faultsOf(marks, 0, Math.max(0, seconds - 1), slack)
      if (seconds > 0 && missing.length > 0) faults.push(`${track} lacks the seconds ${missing}`)
      if (doubled.length + moved.length > 0) faults.push(`${track} is out of place`)
    }
    return faults
  } finally {
    await rm(file, { force: true })
  }
}

/**
 * Records meetings while the app is killed, its helper dies, the disk is full, the service fails and its users come and
 * go. Afterwards every recording that its user wanted must be at the service once, with all its sound, and no other.
 */
export async function runRecordingStorm(seed: number, { recordings: count = 40 } = {}) {
  const started = Date.now()
  const random = createRandom(seed)
  const service = await startLocalService({ port: 0, botPace: 0, accessTokenSeconds, print: () => {} })
  try {
    const faults = createFaults(random)
    const calm = service.faults((request) =>
      /recordings|meetings/.test(request.path) ? faults.rule(request) : undefined,
    )
    const users = await Promise.all(
      Array.from({ length: computers }, (_, number) =>
        record(createRandom(seed + number), service, number + 1, Math.ceil(count / computers)),
      ),
    )
    calm()
    await Promise.all(users.map(({ finish }) => finish()))

    const lost: string[] = []
    const doubled: string[] = []
    const unwanted: string[] = []
    for (const { recordings, user } of users) {
      for (const recording of recordings) {
        const { id, title, isUnwanted } = recording
        const finalized = service
          .requests()
          .filter(
            (request) => request.path.endsWith(`/recordings/${id}/finalize`) && faults.wasServed(request),
          )
        if (finalized.length > 1) doubled.push(title)
        if (isUnwanted && finalized.length > 0) unwanted.push(title)
        if (isUnwanted) continue
        const missing = await faultsIn(recording, service, user.id)
        if (missing.length > 0) lost.push(`${title}: ${missing.join(', ')}`)
      }
    }
    const all = users.flatMap(({ recordings }) => recordings)
    return {
      recordings: all.length,
      wanted: all.filter(({ isUnwanted }) => !isUnwanted).length,
      retried: users.reduce((sum, { retries }) => sum + retries(), 0),
      seconds: (Date.now() - started) / 1000,
      lost,
      doubled,
      unwanted,
    }
  } finally {
    await service.close()
  }
}
