// Lets the desktop app find an online meeting for as long as this runs: npm run call [-- "Title" --platform teams]
import { parseArgs } from 'node:util'
import type { MeetingPlatform } from '#bridge/contract.ts'
import { apps, type PlayedCall, writePlayedCall } from '#local/capture/played-call.ts'
import { playedCallFile } from './played-calls.ts'

const { positionals, values } = parseArgs({
  allowPositionals: true,
  options: { platform: { type: 'string', default: 'zoom' } },
})
const [title = 'Harbour shop visit'] = positionals
const { platform } = values
if (!isPlatform(platform)) {
  console.error(`Calls can be played in ${Object.keys(apps).join(', ')}.`)
  process.exit(1)
}

const call: PlayedCall = { platform, title, start: Date.now() }
writePlayedCall(playedCallFile, call)
console.log(`“${title}” has begun. Ctrl+C ends the call.`)
for (const signal of ['SIGINT', 'SIGTERM', 'SIGHUP'] as const) {
  process.once(signal, () => {
    writePlayedCall(playedCallFile, { ...call, end: Date.now() })
    process.exit(0)
  })
}
setInterval(() => {}, 2 ** 30)

function isPlatform(name: string): name is MeetingPlatform {
  return Object.hasOwn(apps, name)
}
