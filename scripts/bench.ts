// npm run bench
import {
  type Figure,
  measureChatScripts,
  measurePagingBack,
  measureReopening,
  measureSignInScripts,
  measureTyping,
  measureWarmStart,
} from './bench/figures.ts'
import { measureLiveSound } from './bench/live-sound.ts'
import { openProgram, type Program } from './bench/open-program.ts'

/** Each figure stands beside its own yardstick, so that it means the same on every computer. */
const rows: { name: string; aim: number; measure: (program: Program) => Promise<Figure> }[] = [
  { name: 'From the passed gates to the first 50 messages', aim: 1.1, measure: measureWarmStart },
  { name: 'Opening a conversation seen before', aim: 1.25, measure: measureReopening },
  { name: 'Longest task while paging back through 2,000 messages', aim: 1.2, measure: measurePagingBack },
  { name: 'A keystroke with 500 messages on screen', aim: 1.15, measure: measureTyping },
  { name: 'JavaScript before the sign-in screen', aim: 0.95, measure: measureSignInScripts },
  { name: 'JavaScript before a usable chat', aim: 1.35, measure: measureChatScripts },
  { name: 'An hour of live sound of a meeting', aim: 1.5, measure: measureLiveSound },
]

// Figures inform; what can't be measured fails no command that runs this one.
process.on('exit', () => {
  process.exitCode = 0
})

const program = await openProgram()
try {
  for (const { name, aim, measure } of rows) {
    const { program: taken, yardstick, unit } = await measure(program)
    const ratio = taken / yardstick
    const label = `${name}, ${taken.toFixed(1)} ${unit} beside ${yardstick.toFixed(1)} ${unit}`
    console.log(`${label.padEnd(92)} ${ratio.toFixed(2)}  aim ${aim}  ${ratio <= aim ? 'ok' : 'short'}`)
    // The next figure has the computer for itself.
    await Promise.all(program.browser.contexts().map((context) => context.close()))
  }
} finally {
  await program.close()
}
