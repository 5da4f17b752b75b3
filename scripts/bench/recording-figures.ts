import { fork } from 'node:child_process'
import { once } from 'node:events'
import { fileURLToPath } from 'node:url'
import { startLocalService } from '#local/service/service.ts'
import { createCaptureHelper } from '#main/recording/capture/capture-helper.ts'
import { createMacLook } from '#main/recording/detection/mac-look.ts'
import { runTool } from '#main/run-tool.ts'
import type { Figure } from './compare.ts'

const file = (path: string) => fileURLToPath(new URL(`../../${path}`, import.meta.url))
const partKilobytes = 8 * 1024
/** The more often, the less it tells of whatever else the computer does. */
const looks = 15

type Uploads = { program: number[]; yardstick: number[]; held: number }

let uploads: Promise<Uploads> | undefined

/** Both figures come from the same uploads. */
async function sendRecordings(): Promise<Uploads> {
  const service = await startLocalService({ port: 0, print() {} })
  try {
    const { access_token, user } = service.signIn('ada@example.com')
    const sender = fork(file('scripts/bench/upload-recording.ts'), [service.apiUrl, access_token, user.id], {
      execArgv: ['--expose-gc'],
    })
    const [result] = (await Promise.race([
      once(sender, 'message'),
      once(sender, 'exit').then(() => Promise.reject(new Error('The uploads failed.'))),
    ])) as [Uploads]
    return result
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
  const helperFile = file('native/bin/meeting-capture')
  const helper = createCaptureHelper({ file: helperFile, runTool })
  const look = createMacLook({
    runCaptureHelper: helper.run,
    runTool,
    // Elsewhere something as small answers in its place.
    pmset: process.platform === 'darwin' ? undefined : '/bin/echo',
  })
  const times = { program: [] as number[], yardstick: [] as number[] }
  const time = async (work: () => Promise<unknown>) => {
    const began = performance.now()
    await work()
    return performance.now() - began
  }
  for (let round = 0; round < looks; round += 1) {
    times.yardstick.push(await time(() => runTool(helperFile, ['meeting-windows'], { patience: 5_000 })))
    times.program.push(await time(look))
  }
  return { program: Math.min(...times.program), yardstick: Math.min(...times.yardstick), unit: 'ms' }
}
