import { mkdtemp, rm } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { basename, join } from 'node:path'
import { fileURLToPath } from 'node:url'
import { expect, onTestFinished, test, vi } from 'vitest'
import { callTitle } from '#main/recording/detection/captured-title.ts'
import { createSystemLook } from '#main/recording/detection/system-look.ts'
import { runTool } from '#main/run-tool.ts'
import { answerAsTool, type PlayedCall, readPlayedCall, showCall, writePlayedCall } from './played-call.ts'

const tools = fileURLToPath(new URL('system-tools', import.meta.url))
const app = { isPackaged: false, getAppPath: () => '/nowhere' }

/** Looks at a computer that shows the call, without starting programs for it. */
function lookAt(
  platform: NodeJS.Platform,
  shown: ReturnType<typeof showCall>,
  { silent = [] as string[] } = {},
) {
  return createSystemLook({
    app,
    platform,
    env: { TANDELO_SYSTEM_TOOLS: 'played' },
    async runTool(file, args) {
      const tool = basename(file)
      if (silent.includes(tool)) throw new Error('Access denied')
      return answerAsTool(tool, args, shown)
    },
    runCaptureHelper: async () => shown.meetingWindows(),
  })()
}

test.each([
  ['darwin', 'google_meet', 'Budget'],
  ['darwin', 'zoom', 'Budget'],
  ['darwin', 'teams', 'Budget'],
  ['darwin', 'slack', undefined],
  ['darwin', 'whatsapp', undefined],
  ['win32', 'google_meet', 'Budget'],
  ['win32', 'zoom', 'Budget'],
  ['win32', 'teams', 'Budget'],
  ['win32', 'slack', undefined],
] as const)(
  'on %s, a pretended call of %s is found, and its end as well',
  async (system, platform, title) => {
    const played: PlayedCall = { platform, title: 'Budget', start: 1_000, end: 2_000 }
    const { activeCall: call, isStillActive } = await lookAt(system, showCall(played, 1_000))
    if (!call) throw new Error('No call was found.')
    expect(call.platform).toBe(platform)
    expect(callTitle(call.windowTitle, platform)).toBe(title)
    expect(isStillActive(call)).toBe(true)
    const after = await lookAt(system, showCall(played, 2_000))
    expect(after).toMatchObject({ activeCall: null })
    expect(after.isStillActive(call)).toBe(false)
  },
)

test('on Windows, either of two tools makes up for sounds that nobody hears', async () => {
  const shown = showCall({ platform: 'teams', title: 'Budget', start: 1_000 }, 1_000)
  const nativeSignals = (ids: readonly number[]) => ({
    ...shown.nativeSignals(ids),
    audioComplete: false,
    audio: [],
  })
  const look = async (...silent: string[]) =>
    (await lookAt('win32', { ...shown, nativeSignals }, { silent })).activeCall
  expect(await look('powercfg.exe')).toMatchObject({ platform: 'teams' })
  expect(await look('reg.exe')).toMatchObject({ platform: 'teams' })
  expect(await look('powercfg.exe', 'reg.exe')).toBeNull()
})

test('the tools hear of the call through a file', async () => {
  const folder = await mkdtemp(join(tmpdir(), 'played-call-'))
  onTestFinished(() => rm(folder, { recursive: true }))
  const file = join(folder, 'call.json')
  vi.stubEnv('TANDELO_PLAYED_CALL', file)
  onTestFinished(() => void vi.unstubAllEnvs())
  const look = createSystemLook({
    app,
    platform: 'win32',
    env: { TANDELO_SYSTEM_TOOLS: tools },
    runTool: (program, args) => runTool(program, args, { patience: 60_000 }),
    runCaptureHelper: () => Promise.reject(new Error('Not on Windows')),
  })
  writePlayedCall(file, { platform: 'zoom', title: 'Budget', start: 0 })
  expect(await look()).toMatchObject({ activeCall: { platform: 'zoom' } })
  writePlayedCall(file, undefined)
  expect(readPlayedCall()).toBeUndefined()
})
