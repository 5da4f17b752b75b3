import { fork } from 'node:child_process'
import { once } from 'node:events'
import { fileURLToPath } from 'node:url'
import { startLocalService } from '#local/service/service.ts'
import type { Figure } from './compare.ts'

const partKilobytes = 8 * 1024

/** Measures in a process of its own, which isn't slowed by what this one holds in memory. */
async function measureAlone(script: string, args: string[] = []): Promise<unknown> {
  const child = fork(fileURLToPath(new URL(script, import.meta.url)), args, { execArgv: ['--expose-gc'] })
  const [result] = await Promise.race([
    once(child, 'message'),
    once(child, 'exit').then(() => Promise.reject(new Error(`${script} failed.`))),
  ])
  return result
}

type Uploads = { program: number[]; yardstick: number[]; held: number }

let uploads: Promise<Uploads> | undefined

/** Both figures come from the same uploads. */
async function sendRecordings(): Promise<Uploads> {
  const service = await startLocalService({ port: 0, print() {} })
  try {
    const { access_token, user } = service.signIn('ada@example.com')
    return (await measureAlone('upload-recording.ts', [service.apiUrl, access_token, user.id])) as Uploads
  } finally {
    await service.close()
  }
}

/** Bringing 200 MB to the service, beside a plain client that sends the same parts. */
export async function measureUpload(): Promise<Figure> {
  uploads ??= sendRecordings()
  const { program, yardstick } = await uploads
  return { program: Math.min(...program), yardstick: Math.min(...yardstick), unit: 'ms' }
}

/** What is held in memory meanwhile, beside three of its parts. */
export async function measureUploadMemory(): Promise<Figure> {
  uploads ??= sendRecordings()
  return { program: (await uploads).held / 1024, yardstick: 3 * partKilobytes, unit: 'kB' }
}

/** One look for calls while nothing happens, beside starting the helper that it asks. */
export async function measureLook(): Promise<Figure> {
  return (await measureAlone('look-for-calls.ts')) as Figure
}
