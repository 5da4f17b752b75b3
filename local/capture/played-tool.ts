/** One of the system's tools that look for calls, as `system-tools/` starts it: by its name and with its arguments. */
import { answerAsTool, readPlayedCall, showCall } from './played-call.ts'

const [tool = '', ...args] = process.argv.slice(2)
process.stdout.write(answerAsTool(tool, args, showCall(readPlayedCall())))
