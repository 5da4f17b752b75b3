/** Looks for calls as on a Mac, as a process of its own. Started by `recording-figures.ts`. */
import { fileURLToPath } from 'node:url'
import { createCaptureHelper } from '#main/recording/capture/capture-helper.ts'
import { createMacLook } from '#main/recording/detection/mac-look.ts'
import { runTool } from '#main/run-tool.ts'
import type { Figure } from './compare.ts'

/** The more often, the less it tells of whatever else the computer does. */
const looks = 15

const helperFile = fileURLToPath(new URL('../../native/bin/meeting-capture', import.meta.url))
const helper = createCaptureHelper({ file: helperFile, runTool })
const look = createMacLook({
  runCaptureHelper: helper.run,
  runTool,
  // Elsewhere something as small answers in its place.
  pmset: process.platform === 'darwin' ? undefined : '/bin/echo',
})

const times = { program: [] as number[], yardstick: [] as number[] }
async function time(work: () => Promise<unknown>) {
  const began = performance.now()
  await work()
  return performance.now() - began
}
for (let round = 0; round < looks; round += 1) {
  times.yardstick.push(await time(() => runTool(helperFile, ['meeting-windows'], { patience: 5_000 })))
  times.program.push(await time(look))
}
process.send?.({
  program: Math.min(...times.program),
  yardstick: Math.min(...times.yardstick),
  unit: 'ms',
} satisfies Figure)
