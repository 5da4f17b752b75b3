/** One of the system's tools that look for calls, as `system-tools/` starts it: by its name and with its arguments. */
import { readPlayedCall, showCall } from './played-call.ts'

const [tool = '', ...args] = process.argv.slice(2)
const shown = showCall(readPlayedCall())
const answers: Record<string, () => unknown> = {
  pmset: shown.powerAssertions,
  'powercfg.exe': shown.powerRequests,
  'reg.exe': shown.microphoneUse,
  'meeting-signals.exe': () => shown.nativeSignals(args.map(Number)),
  'list-windows': shown.openWindows,
}
const answer = answers[tool]?.()
if (answer === undefined) throw new Error(`There is no pretended ${tool}.`)
process.stdout.write(typeof answer === 'string' ? answer : JSON.stringify(answer))
