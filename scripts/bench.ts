// npm run bench, or only some areas of it: npm run bench -- meetings
import { measureCatalogue, measureCatalogueTasks } from './bench/app-figures.ts'
import type { Figure } from './bench/compare.ts'
import {
  measureChatScripts,
  measurePagingBack,
  measureReopening,
  measureSignInScripts,
  measureTyping,
  measureWarmStart,
} from './bench/figures.ts'
import { measureLiveSound } from './bench/live-sound.ts'
import {
  measureList,
  measureListTasks,
  measureSearch,
  measureTranscript,
  measureTranscriptTasks,
} from './bench/meeting-figures.ts'
import { openProgram, type Program } from './bench/open-program.ts'
import { measureLook, measureUpload, measureUploadMemory } from './bench/recording-figures.ts'
import { installTestPrograms } from './install-test-programs.ts'

/**
 * The aim is the highest ratio of program to yardstick that still counts as ok, so lower is
 * better.
 */
type Row = { name: string; aim: number; measure: (program: Program) => Promise<Figure> }

/** Each figure stands beside its own yardstick, so that it means the same on every computer. */
const areas: Record<string, Row[]> = {
  chat: [
    { name: 'From the passed gates to the first 50 messages', aim: 1.1, measure: measureWarmStart },
    { name: 'Opening a conversation seen before', aim: 1.25, measure: measureReopening },
    { name: 'Longest task while paging back through 2,000 messages', aim: 1.2, measure: measurePagingBack },
    { name: 'A keystroke with 500 messages on screen', aim: 1.15, measure: measureTyping },
  ],
  scripts: [
    { name: 'JavaScript before the sign-in screen', aim: 0.95, measure: measureSignInScripts },
    { name: 'JavaScript before a usable chat', aim: 1.35, measure: measureChatScripts },
  ],
  meetings: [
    { name: 'From a click to a list of 2,000 meetings', aim: 0.5, measure: measureList },
    { name: 'Longest task until all of them stand there', aim: 1, measure: measureListTasks },
    { name: 'From a click to what was said in three hours', aim: 0.5, measure: measureTranscript },
    { name: 'Longest task until all 3,000 passages stand there', aim: 1, measure: measureTranscriptTasks },
    { name: 'A keystroke in a phone’s search of 2,000 meetings', aim: 1.5, measure: measureSearch },
  ],
  apps: [
    { name: 'From the answer with 800 apps to a window full of them', aim: 1, measure: measureCatalogue },
    { name: 'Longest task until all 800 apps stand there', aim: 1, measure: measureCatalogueTasks },
  ],
  recording: [
    { name: 'Bringing a recording of 200 MB to the service', aim: 1.1, measure: measureUpload },
    { name: 'Memory held by that, beside three of its parts', aim: 1, measure: measureUploadMemory },
    { name: 'A look for calls while nothing happens', aim: 1.5, measure: measureLook },
  ],
  sound: [{ name: 'An hour of live sound of a meeting', aim: 1.5, measure: measureLiveSound }],
}

const chosen = process.argv.slice(2)
/**
 * Only own keys count, so that a word such as "toString", which every object inherits, is refused
 * like any other unknown name.
 */
const unknown = chosen.filter((area) => !Object.hasOwn(areas, area))
if (unknown.length > 0) {
  console.error(`There is no ${unknown.join(', ')} to measure, only ${Object.keys(areas).join(', ')}.`)
  // Leaves before anything is installed or opened, and before the exit handler below is there, so
  // a mistyped area does end with code 1.
  process.exit(1)
}
/**
 * Rows keep the order of the table, whatever the order of the arguments, and an area named twice
 * is measured once: "sound chat chat" measures chat, then sound. No argument at all means every
 * area.
 */
const rows = Object.entries(areas).flatMap(([area, rows]) =>
  chosen.length === 0 || chosen.includes(area) ? rows : [],
)

installTestPrograms()

// Figures inform; what can't be measured fails no command that runs this one.
process.on('exit', () => {
  // Registered only after the check of the names, so it covers the measuring but not a wrong
  // argument.
  process.exitCode = 0
})

const program = await openProgram()
try {
  // One after another, never at once, since figures taken side by side would slow each other.
  for (const { name, aim, measure } of rows) {
    const { program: taken, yardstick, unit } = await measure(program)
    // With an aim of 1.1, 108 ms beside 100 ms gives 1.08 and "ok", 120 ms gives 1.20 and "short".
    const ratio = taken / yardstick
    const label = `${name}, ${taken.toFixed(1)} ${unit} beside ${yardstick.toFixed(1)} ${unit}`
    // The unrounded ratio is compared: 1.104 prints as 1.10 and is still short of an aim of 1.1. A
    // figure that is not a number compares as false and so prints "short" too.
    console.log(`${label.padEnd(92)} ${ratio.toFixed(2)}  aim ${aim}  ${ratio <= aim ? 'ok' : 'short'}`)
    // The next figure has the computer for itself.
    await Promise.all(program.browser.contexts().map((context) => context.close()))
  }
} finally {
  // Also runs when a figure throws; the rows after it are then not measured.
  await program.close()
}
