/**
 * Brings recordings to a service, as a process of its own: what it holds in memory is then its own, too. Started by
 * `recording-figures.ts`.
 */
import { randomUUID } from 'node:crypto'
import { mkdtemp, open, rm, writeFile } from 'node:fs/promises'
import { Agent, request } from 'node:http'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { createSyncRecording } from '#main/recording/upload/sync-recording.ts'

const size = 200 * 1024 * 1024
const partSize = 8 * 1024 * 1024
const rounds = 10
const partCount = Math.ceil(size / partSize)

const [apiUrl = '', token = '', owner = ''] = process.argv.slice(2)

/** A recording of one track, ready to be sent. */
async function makeRecording() {
  const id = randomUUID()
  const folder = await mkdtemp(join(tmpdir(), 'upload-'))
  const manifest = { id, owner, titleSource: 'call', startedAt: new Date().toISOString() }
  await writeFile(join(folder, 'manifest.json'), JSON.stringify(manifest))
  await writeFile(join(folder, 'audio.m4a'), Buffer.alloc(size, id))
  return { id, folder, [Symbol.asyncDispose]: () => rm(folder, { recursive: true }) }
}

async function sendRecording({ id, folder }: { id: string; folder: string }) {
  const sync = createSyncRecording({ encoder: 'none', prepare: async () => {} })
  const began = performance.now()
  const service = { apiUrl, credentials: async () => token, signal: new AbortController().signal }
  await sync(folder, { id, title: 'Long', retry: false }, service)
  return performance.now() - began
}

const ask = async (path: string, body: object) => {
  const headers = { Authorization: `Bearer ${token}`, 'Content-Type': 'application/json' }
  const answer = await fetch(apiUrl + path, { method: 'POST', headers, body: JSON.stringify(body) })
  return answer.json()
}

/** Asks for each part's address, which the service gives to nobody sooner, reads the part and sends it; nothing else. */
async function sendParts() {
  await using recording = await makeRecording()
  const { id, folder } = recording
  await ask('/recordings', { id, title: 'Long', source: 'desktop' })
  await ask(`/recordings/${id}/manifest`, { tracks: { audio: size } })
  const agent = new Agent({ keepAlive: true })
  const began = performance.now()
  const file = await open(join(folder, 'audio.m4a'))
  for (let part = 0; part < partCount; part += 1) {
    const { url, headers } = await ask(`/recordings/${id}/upload`, { track: 'audio', part })
    const { buffer } = await file.read(
      Buffer.alloc(Math.min(partSize, size - part * partSize)),
      0,
      null,
      part * partSize,
    )
    const { promise, resolve, reject } = Promise.withResolvers<void>()
    request(url, { method: 'PUT', headers, agent }, (answer) => answer.resume().once('end', resolve))
      .once('error', reject)
      .end(buffer)
    await promise
  }
  await file.close()
  const time = performance.now() - began
  agent.destroy()
  return time
}

/** In bytes: the most that was held at any moment of the work, beyond what was held before. */
async function watchMemory<Result>(work: () => Promise<Result>) {
  globalThis.gc?.()
  const before = process.memoryUsage().arrayBuffers
  let most = 0
  const timer = setInterval(() => {
    most = Math.max(most, process.memoryUsage().arrayBuffers - before)
  }, 1)
  const result = await work()
  clearInterval(timer)
  return { result, most }
}

const times = { program: [] as number[], yardstick: [] as number[] }
let held = 0
for (let round = 0; round < rounds; round += 1) {
  times.yardstick.push(await sendParts())
  await using recording = await makeRecording()
  const { result, most } = await watchMemory(() => sendRecording(recording))
  times.program.push(result)
  held = Math.max(held, most)
}
process.send?.({ ...times, held })
